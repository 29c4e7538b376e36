import { guardedNavigateTo, type PageUrl } from '@/utils/navigation'

/** The line of links under which people sign in, in the order in which they are drawn. */
export const protocolLinks = [{ text: '《用户协议》' }, { text: '和' }, { text: '《隐私政策》' }]

const pages: (PageUrl | undefined)[] = [
  '/pages/user/settings/agreement',
  undefined,
  '/pages/user/settings/privacy',
]

export function openProtocol(index: number): void {
  const url = pages[index]
  if (url) guardedNavigateTo({ url })
}
