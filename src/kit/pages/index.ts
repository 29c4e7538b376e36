/**
 * The page stack: navigation, page hooks, and a channel between a page and the page that opened it.
 *
 * Hooks of a page: load (query) → mount → show → ready → hide → show … → unmount → unload.
 * Going back: back hook → the page list changes → the closed pages unload → the page below shows.
 */
export { intercept, type Callbacks } from '../interceptors'
export type { ChannelMessages, EventChannel } from './channel'
export {
  onBackPress,
  onHide,
  onLoad,
  onReady,
  onShow,
  onUnload,
  useOpenerChannel,
  usePage,
  usePopGesture,
} from './hooks'
export {
  closePage,
  navigateBack,
  navigateTo,
  redirectTo,
  reLaunch,
  switchTab,
  type BackOptions,
  type Navigation,
  type OpenOptions,
  type ReplaceOptions,
} from './navigation'
export { defineRoutes, parseAddress, preload, type PageWindow } from './routes'
export { allowPages, pageList, pageShowCount, pageState, type ListedPage, type Page } from './stack'
