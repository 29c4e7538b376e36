import { behaviourOf, KitFailure, trace } from '../controls'
import { ignoreSecondTap } from '../double-tap'
import { runAndReport } from '../errors'
import { type Callbacks, runIntercepted } from '../interceptors'
import { pause, untilPainted } from '../pause'
import type { ChannelMessages, EventChannel } from './channel'
import { isTransparent, loadCode, makePage, parseAddress, preloadNext } from './routes'
import {
  enter,
  leave,
  listed,
  markFrontPage,
  type Page,
  showTopPage,
  topPage,
  untilRouteAllowed,
} from './stack'
import { type Animation, type ClosingAnimation, opposite } from './transitions'

export interface OpenOptions extends Callbacks<{ eventChannel: EventChannel }> {
  url: string
  animationType?: Animation
  animationDuration?: number
  /** Listeners for messages from the opened page. */
  events?: { [N in keyof ChannelMessages]?: (payload: ChannelMessages[N]) => void }
}

export interface ReplaceOptions extends Callbacks {
  url: string
}

export interface BackOptions extends Callbacks {
  delta?: number
  animationType?: ClosingAnimation
  animationDuration?: number
}

export type Navigation = 'navigateTo' | 'redirectTo' | 'reLaunch' | 'switchTab' | 'navigateBack'

/** Running transitions, set by `PageStack`. */
export const transitions = new Map<Page, Promise<void>>()
/** The closing animation that the caller chose. */
export const closings = new WeakMap<Page, { kind: Animation; duration: number }>()

let queue: Promise<unknown> = Promise.resolve()
/** The latest navigation. It cancels an opening whose code is still loading. */
let latest: object | undefined

function afterNavigation(): void {
  markFrontPage()
  const top = topPage()
  if (top) preloadNext(top)
}

/**
 * Runs navigations one after another, in the order of the calls. Callbacks never run inside the call. An opening joins
 * the queue when the code of its page has loaded, so that the user can go back meanwhile.
 */
function navigate<Answer>(
  name: Navigation,
  options: Callbacks<Answer>,
  run: () => Promise<{ answer: Answer; animatedPage?: Page }>,
  openedUrl = '',
): void {
  runIntercepted<Answer>(name, options, options, (callbacks) => {
    const perform = async () => {
      trace('call', `pages.${name}`, options)
      const behaviour = behaviourOf(`pages.${name}`)
      let animatedPage: Page | undefined
      try {
        if (behaviour?.fails) throw new KitFailure(behaviour.fails)
        if (canBeCancelled && latest !== callbacks) throw new KitFailure(`${name}:fail cancel`)
        const result = await run()
        animatedPage = result.animatedPage
        runAndReport(() => callbacks.success?.(result.answer))
      } catch (error) {
        const errMsg = error instanceof KitFailure ? error.errMsg : `${name}:fail ${String(error)}`
        runAndReport(() => callbacks.fail?.({ errMsg }))
      }
      void Promise.resolve(animatedPage && transitions.get(animatedPage)).then(() => {
        afterNavigation()
        if (!behaviour?.silent) runAndReport(() => callbacks.complete?.())
      })
    }
    const join = () => void (queue = queue.then(perform))
    const code = loadCode(openedUrl)
    // A transparent page, such as a message, may open and close by itself: it neither cancels nor is cancelled.
    const isMessage = name === 'navigateBack' ? topPage()?.window.transparent : isTransparent(openedUrl)
    const canBeCancelled = code !== undefined && !isMessage
    if (!isMessage) latest = callbacks
    // If the app has been locked meanwhile, the page opens after the unlock; a message comes too late then.
    const untilAllowed = () => isMessage || untilRouteAllowed(parseAddress(openedUrl).route)
    if (code) void Promise.allSettled([code]).then(untilAllowed).then(join)
    else join()
  })
}

/** Fails if another page is on top by now: that one would be closed. */
function requireOnTop(name: Navigation, caller: Page | undefined): void {
  if (caller && topPage() !== caller) throw new KitFailure(`${name}:fail the page is no longer on top`)
}

function open(page: Page): Promise<void> {
  ignoreSecondTap()
  return enter(page)
}

export function navigateTo(options: OpenOptions): void {
  const { url, animationType, animationDuration, events = {} } = options
  const run = async () => {
    // The tap answers first: what was touched looks pressed while the page is built.
    await untilPainted()
    const { page, channel } = await makePage('navigateTo', url, animationType, animationDuration)
    for (const [name, listener] of Object.entries(events)) channel.on(name as never, listener as never)
    await open(page)
    return { answer: { eventChannel: channel }, animatedPage: page }
  }
  navigate('navigateTo', options, run, url)
}

export function redirectTo(options: ReplaceOptions): void {
  const caller = topPage()
  navigate('redirectTo', options, async () => {
    requireOnTop('redirectTo', caller)
    const { page } = await makePage('redirectTo', options.url, 'none')
    const old = topPage()
    if (old) await leave([closeWithoutAnimation(old)])
    await open(page)
    return { answer: undefined, animatedPage: page }
  })
}

export function reLaunch(options: ReplaceOptions): void {
  const caller = topPage()
  navigate('reLaunch', options, async () => {
    requireOnTop('reLaunch', caller)
    const { page } = await makePage('reLaunch', options.url, 'none')
    await leave(listed.map(closeWithoutAnimation))
    await open(page)
    return { answer: undefined, animatedPage: page }
  })
}

/** Always fails: the app's tabs are parts of the home page, not pages. */
export function switchTab(options: ReplaceOptions): void {
  navigate('switchTab', options, () =>
    Promise.reject(new KitFailure('switchTab:fail the app has no tab page')),
  )
}

export function navigateBack(options: BackOptions & { source?: 'system' | 'app' } = {}): void {
  const caller = topPage()
  navigate('navigateBack', options, async () => {
    // Let pending 0 ms timers run first: they send messages to the page below.
    await pause(4)
    requireOnTop('navigateBack', caller)
    const top = topPage()
    if (!top || listed.length < 2) throw new KitFailure('navigateBack:fail there is no page below')
    if (top.blocksBack(options.source ?? 'app')) throw new KitFailure('navigateBack:fail the page stays')
    // The back key is no tap.
    if (options.source !== 'system') ignoreSecondTap()
    const closing = listed.slice(Math.max(1, listed.length - (options.delta ?? 1)))
    const { kind, duration } = top.animation
    closing.forEach(closeWithoutAnimation)
    closings.set(top, {
      kind: options.animationType ? opposite(options.animationType) : kind,
      duration: options.animationDuration ?? duration,
    })
    await leave(closing)
    showTopPage()
    return { answer: undefined, animatedPage: top }
  })
}

/** Closes a page without an animation, also below others: the topmost for which `isWanted` returns true. */
export function closePage(isWanted: (page: Page) => boolean): void {
  const page = listed.findLast(isWanted)
  if (!page) return
  queue = queue.then(async () => {
    if (!listed.includes(page) || listed.length < 2) return
    const wasOnTop = topPage() === page
    await leave([closeWithoutAnimation(page)])
    if (wasOnTop) showTopPage()
    markFrontPage()
  })
}

function closeWithoutAnimation(page: Page): Page {
  closings.set(page, { kind: 'none', duration: 0 })
  return page
}

/** Opens the first page of the app. `firstShow` runs before the page loads. */
export async function openEntryPage(url: string, firstShow: () => void): Promise<void> {
  const { page } = await makePage('reLaunch', url, 'none')
  queue = queue.then(() => enter(page, firstShow))
  await queue
  afterNavigation()
}
