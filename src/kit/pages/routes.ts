import { type Component, markRaw } from 'vue'
import { KitFailure } from '../controls'
import type { KeyboardMode } from '../keyboard'
import { runWhileIdle } from '../pause'
import { EventChannel } from './channel'
import { isPageAllowed, Page } from './stack'
import type { Animation } from './transitions'

export interface PageWindow {
  background?: string
  /** The page below stays visible. */
  transparent?: boolean
  animation?: Animation
  keyboard?: KeyboardMode
  /** "web" pages run in a phone's web view: their plain log lines are silent. */
  engine?: 'native' | 'web'
  bounce?: boolean
  /** The back key leaves the app. */
  backQuits?: boolean
  /** The pages that the user is likely to open from here. Their code loads while the phone is idle. */
  next?: string[]
}

interface PageRoute {
  load?: () => Promise<Component>
  window: PageWindow
  /** Set when the code of the page has loaded. */
  component?: Component
}

let routes: Record<string, PageRoute> = {}
export function defineRoutes(table: Record<string, PageRoute>): void {
  routes = table
}

/** Splits an address into route and query. Values aren't decoded: pages do that. */
export function parseAddress(address: string): { route: string; query: Record<string, string> } {
  const [path = '', ...rest] = address.split('?')
  const query: Record<string, string> = {}
  for (const part of rest.join('?').split('&')) {
    const [key = '', ...value] = part.split('=')
    if (key) query[key] = value.join('=')
  }
  return { route: path.replace(/^\//, ''), query }
}

const routeOf = (url: string) => routes[parseAddress(url).route]
export const isTransparent = (url: string): boolean => routeOf(url)?.window.transparent === true

/** Loads the code of a page. Returns undefined if there is nothing to load. */
export function loadCode(url: string): Promise<Component> | undefined {
  const entry = routeOf(url)
  if (!entry?.load || entry.component) return undefined
  return entry.load().then((component) => (entry.component = markRaw(component)))
}

/** Loads the code ahead. If that fails, it loads when the page is opened. */
export function preload(url: string): void {
  loadCode(url)?.catch(() => {})
}

let latestRound = 0

/** For the pages that are likely to be opened from this one. Only the latest round goes on, while its page is open. */
export function preloadNext(page: Page): void {
  const missing = (page.window.next ?? []).filter((route) => !routes[route]?.component)
  if (!missing.length) return
  const round = ++latestRound
  void runWhileIdle(
    missing.map((route) => () => loadCode(route)),
    () => round === latestRound && !page.isClosed,
  )
}

export async function makePage(operation: string, url: string, animation?: Animation, duration = 300) {
  const { route, query } = parseAddress(url)
  const entry = routes[route]
  if (!entry?.load) throw new KitFailure(`${operation}:fail page "/${route}" is not found`)
  const component = entry.component ?? (await loadCode(url))!
  const [opener, opened] = EventChannel.pair()
  const kind = animation ?? entry.window.animation ?? 'pop-in'
  const page = new Page(route, query, entry.window, component, opened, { kind, duration })
  if (!isPageAllowed(page)) throw new KitFailure(`${operation}:fail refused`)
  return { page, channel: opener }
}
