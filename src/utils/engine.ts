import { pageList } from '@/kit/pages'

/** The pages that a phone draws in its web view, as it does the App itself. */
const WEB_PAGES = new Set([
  'pages/home/components/storyFeed/ShareStory',
  'pages/common/picker',
  'pages/common/notification',
  'pages/examples/rich-text/index',
])

export function isAppOrWebPage(): boolean {
  const top = pageList().at(-1)
  return !top || WEB_PAGES.has(top.route)
}
