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
import { shielded } from '../errors'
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

/** One opened page. What belongs to it alone lives in `state` and ends with it. */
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
  /** Holds the watchers and listeners of what lies in `state`. */
  readonly scope = effectScope(true)
  isShown = false
  isClosed = false
  /** Whether iOS's swipe from the edge closes the page; other systems know only the back key. */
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
    within(this, () => this.hooks[hook].forEach((call) => shielded(call)))
  }

  show(): void {
    if (this.isShown || this.isClosed) return
    this.isShown = true
    setKeyboardMode(this.window.keyboard)
    this.run('show')
  }

  hide(): void {
    if (!this.isShown) return
    this.isShown = false
    this.run('hide')
  }

  /** Asks the page's back hooks, the latest first; true means that the page stays. */
  blocksBack(source: BackSource): boolean {
    return within(this, () => [...this.hooks.back].reverse().some((asks) => shielded(asks, source) === true))
  }
}

export const PAGE: InjectionKey<Page> = Symbol('page')

/** The page list as the app sees it, bottom to top, and what is drawn: a closing page leaves the first at once. */
export const listed = shallowReactive<Page[]>([])
export const drawn = shallowReactive<Page[]>([])
/** Pages whose opening transition still runs: until it ends the page below shows beside them. */
export const arriving = shallowReactive(new Set<Page>())

let mayTouch = (_route: string): boolean => true
/** Pages for which `isAllowed` answers false take no taps, not even on top. For the app lock. */
export const allowPages = (isAllowed: (route: string) => boolean): void => void (mayTouch = isAllowed)
export const isPageAllowed = ({ route }: Page): boolean => mayTouch(route)

export const topPage = (): Page | undefined => listed.at(-1)

let active: Page | undefined
function within<T>(page: Page, run: () => T): T {
  const former = active
  active = page
  try {
    return run()
  } finally {
    active = former
  }
}

/** The page that was in front when the running transition began: until its end late code still counts to it. */
let front: Page | undefined
export const settle = (): void => void (front = topPage())

function touchedPage(): Page | undefined {
  const { target } = window.event ?? {}
  const id = target instanceof Element ? target.closest<HTMLElement>('.page')?.dataset.page : undefined
  return drawn.find((page) => String(page.id) === id)
}

/** The page whose set-up, hook or handler is running, else the one in front. */
const currentPage = (): Page | undefined =>
  (getCurrentInstance() && inject(PAGE, undefined)) ?? active ?? touchedPage() ?? front

const appWide = { state: new Map<string, unknown>(), scope: effectScope(true) }

/**
 * A value that each opened page has for itself, also when the component that asked for it first has gone; `owner` "app"
 * names the App's own.
 */
export function pageState<T>(key: string, create: () => T, owner?: 'app'): T {
  const { state, scope } = (owner === 'app' ? undefined : currentPage()) ?? appWide
  if (!state.has(key)) state.set(key, scope.run(create))
  return state.get(key) as T
}

export interface ListedPage {
  route: string
  query: Readonly<Record<string, string>>
  window: PageWindow
}

/** Bottom to top. */
export const pageList = controlled('pages.list', (): ListedPage[] =>
  listed.map(({ route, query, window }) => ({ route, query, window })),
)

/** Mounts the page on top and lets it live: load, mount, show, ready. */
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

/** Takes the pages out, the topmost first; the page below them is not shown here. */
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
