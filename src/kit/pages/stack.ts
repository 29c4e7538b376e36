import { until } from '@vueuse/core'
import {
  type Component,
  effectScope,
  getCurrentInstance,
  inject,
  type InjectionKey,
  nextTick,
  ref,
  shallowReactive,
} from 'vue'
import { controlled } from '../controls'
import { runAndReport } from '../errors'
import { setKeyboardMode } from '../keyboard'
import type { EventChannel } from './channel'
import type { PageWindow } from './routes'
import type { Animation } from './transitions'

export type BackSource = 'system' | 'app'
type Hooks = {
  show: Set<() => void>
  ready: Set<() => void>
  hide: Set<() => void>
  unload: Set<() => void>
  back: Set<(source: BackSource) => boolean | void>
}

/** One opened page. `state` holds its data and ends with it. */
export class Page {
  private static count = 0
  readonly id = ++Page.count
  readonly hooks: Hooks = {
    show: new Set(),
    ready: new Set(),
    hide: new Set(),
    unload: new Set(),
    back: new Set(),
  }
  readonly state = new Map<string, unknown>()
  /** The scope of watchers and listeners created in `state`. */
  readonly scope = effectScope(true)
  isShown = false
  isClosed = false
  showCount = 0
  /** Whether iOS's swipe from the edge closes the page. */
  readonly popGesture = ref<'close' | 'none'>('close')

  constructor(
    readonly route: string,
    readonly query: Readonly<Record<string, string>>,
    readonly window: PageWindow,
    readonly component: Component,
    readonly opener: EventChannel,
    readonly animation: { kind: Animation; duration: number },
  ) {}

  run(hook: Exclude<keyof Hooks, 'back'>): void {
    runAs(this, () => this.hooks[hook].forEach((call) => runAndReport(call)))
  }

  show(): void {
    if (this.isShown || this.isClosed) return
    this.isShown = true
    this.showCount++
    setKeyboardMode(this.window.keyboard)
    this.run('show')
  }

  hide(): void {
    if (!this.isShown) return
    this.isShown = false
    this.run('hide')
  }

  /** Calls the page's back hooks, the newest first. Returns true if the page stays. */
  blocksBack(source: BackSource): boolean {
    return runAs(this, () => [...this.hooks.back].reverse().some((ask) => runAndReport(ask, source) === true))
  }
}

export const PAGE: InjectionKey<Page> = Symbol('page')

/** `listed`: open pages, bottom to top. `drawn`: pages in the DOM, closing ones included. */
export const listed = shallowReactive<Page[]>([])
export const drawn = shallowReactive<Page[]>([])
/** Pages whose opening transition is running: until it ends the page below stays visible. */
export const arriving = shallowReactive(new Set<Page>())

let isRouteAllowed = (_route: string): boolean => true
/** Pages for which `isAllowed` returns false don't open, and take no taps, even on top. For the app lock. */
export const allowPages = (isAllowed: (route: string) => boolean): void => void (isRouteAllowed = isAllowed)
export const isPageAllowed = ({ route }: Page): boolean => isRouteAllowed(route)
export const untilRouteAllowed = (route: string) => until(() => isRouteAllowed(route)).toBe(true)

export const topPage = (): Page | undefined => listed.at(-1)

let isAppHidden = false
export const setAppHidden = (isHidden: boolean): void => void (isAppHidden = isHidden)
/** For a page that is uncovered. While the app is hidden it waits for the app's return. */
export function showTopPage(): void {
  if (!isAppHidden) topPage()?.show()
}

let runningPage: Page | undefined
function runAs<T>(page: Page, run: () => T): T {
  const former = runningPage
  runningPage = page
  try {
    return run()
  } finally {
    runningPage = former
  }
}

/** During a transition, late code still belongs to the page that was in front. */
let frontPage: Page | undefined
export const markFrontPage = (): void => void (frontPage = topPage())

function touchedPage(): Page | undefined {
  const { target } = window.event ?? {}
  const id = target instanceof Element ? target.closest<HTMLElement>('.page')?.dataset.page : undefined
  return drawn.find((page) => String(page.id) === id)
}

/** The page whose setup, hook or handler is running, otherwise the front page. */
const currentPage = (): Page | undefined =>
  (getCurrentInstance() && inject(PAGE, undefined)) ?? runningPage ?? touchedPage() ?? frontPage

const app = { state: new Map<string, unknown>(), scope: effectScope(true) }

/** A value for each opened page. With `owner` "app" it belongs to the App. */
export function pageState<T>(key: string, create: () => T, owner?: 'app'): T {
  const { state, scope } = (owner === 'app' ? undefined : currentPage()) ?? app
  // Late code may still belong to a page that has just closed.
  if (!state.has(key)) state.set(key, scope.active ? scope.run(create) : create())
  return state.get(key) as T
}

/** How often the current page has come to the front. */
export const pageShowCount = (): number => currentPage()?.showCount ?? 0

export interface ListedPage {
  route: string
  query: Readonly<Record<string, string>>
  window: PageWindow
}

/** Bottom to top. */
export const pageList = controlled('pages.list', (): ListedPage[] =>
  listed.map(({ route, query, window }) => ({ route, query, window })),
)

/** Adds a page on top and runs its hooks: load, mount, show, ready. */
export async function enter(page: Page, beforeLoad?: () => void): Promise<void> {
  const below = topPage()
  listed.push(page)
  below?.hide()
  beforeLoad?.()
  drawn.push(page)
  await nextTick()
  page.show()
  page.run('ready')
}

/** Removes pages, the top one first. Doesn't show the page below. */
export async function leave(pages: Page[]): Promise<void> {
  for (const page of pages) listed.splice(listed.indexOf(page), 1)
  for (const page of [...pages].reverse()) {
    page.isShown = false
    page.isClosed = true
    drawn.splice(drawn.indexOf(page), 1)
    await nextTick()
    page.run('unload')
    page.scope.stop()
    page.opener.close()
  }
}
