import { behaviourOf, KitFailure, trace } from '../controls'
import { shielded } from '../errors'
import { type Callbacks, runIntercepted } from '../interceptors'
import { ignoreTaps } from '../layers'
import { pause } from '../pause'
import type { ChannelMessages, EventChannel } from './channel'
import { makePage } from './routes'
import { enter, leave, listed, type Page, settle, topPage } from './stack'
import { type Animation, type ClosingAnimation, opposite } from './transitions'

export interface OpenOptions extends Callbacks<{ eventChannel: EventChannel }> {
  url: string
  animationType?: Animation
  animationDuration?: number
  /** Listeners for what the opened page sends back. */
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

/** Transitions under way, told by the page stack's view. */
export const transitions = new Map<Page, Promise<void>>()
/** How a page goes when its closer did not want its own animation reversed. */
export const closings = new WeakMap<Page, { kind: Animation; duration: number }>()

let turn: Promise<unknown> = Promise.resolve()

/** One navigation after the other, in the order of the calls; its callbacks never run inside the call. */
function navigate<Answer>(
  name: Navigation,
  options: Callbacks<Answer>,
  run: () => Promise<{ answer: Answer; moved?: Page }>,
): void {
  runIntercepted<Answer>(name, options, options, (told) => {
    turn = turn.then(async () => {
      trace('call', `pages.${name}`, options)
      const behaviour = behaviourOf(`pages.${name}`)
      let moved: Page | undefined
      try {
        if (behaviour?.fails) throw new KitFailure(behaviour.fails)
        const result = await run()
        moved = result.moved
        shielded(() => told.success?.(result.answer))
      } catch (error) {
        const errMsg = error instanceof KitFailure ? error.errMsg : `${name}:fail ${String(error)}`
        shielded(() => told.fail?.({ errMsg }))
      }
      void Promise.resolve(moved && transitions.get(moved)).then(() => {
        settle()
        if (!behaviour?.silent) shielded(() => told.complete?.())
      })
    })
  })
}

/** A page that starts a leave must still be on top when its turn comes, or it would close somebody else. */
function stillOnTop(name: Navigation, starter: Page | undefined): void {
  if (starter && topPage() !== starter) throw new KitFailure(`${name}:fail the page is no longer on top`)
}

function open(page: Page): Promise<void> {
  ignoreTaps()
  return enter(page)
}

export function navigateTo(options: OpenOptions): void {
  navigate('navigateTo', options, async () => {
    const { page, channel } = await makePage(
      'navigateTo',
      options.url,
      options.animationType,
      options.animationDuration,
    )
    for (const [name, listener] of Object.entries(options.events ?? {}))
      channel.on(name as never, listener as never)
    await open(page)
    return { answer: { eventChannel: channel }, moved: page }
  })
}

export function redirectTo(options: ReplaceOptions): void {
  const starter = topPage()
  navigate('redirectTo', options, async () => {
    stillOnTop('redirectTo', starter)
    const { page } = await makePage('redirectTo', options.url, 'none')
    const old = topPage()
    if (old) await leave([closingAtOnce(old)])
    await open(page)
    return { answer: undefined, moved: page }
  })
}

export function reLaunch(options: ReplaceOptions): void {
  const starter = topPage()
  navigate('reLaunch', options, async () => {
    stillOnTop('reLaunch', starter)
    const { page } = await makePage('reLaunch', options.url, 'none')
    await leave(listed.map(closingAtOnce))
    await open(page)
    return { answer: undefined, moved: page }
  })
}

/** The app's tabs are panes of one page, so there is no page that this could show. */
export function switchTab(options: ReplaceOptions): void {
  navigate('switchTab', options, () =>
    Promise.reject(new KitFailure('switchTab:fail the app has no tab page')),
  )
}

export function navigateBack(options: BackOptions & { source?: 'system' | 'app' } = {}): void {
  const starter = topPage()
  navigate('navigateBack', options, async () => {
    // Later than every timer of 0 ms that was started before the call: messages to the page below go first.
    await pause(4)
    stillOnTop('navigateBack', starter)
    const top = topPage()
    if (!top || listed.length < 2) throw new KitFailure('navigateBack:fail there is no page below')
    if (top.blocksBack(options.source ?? 'app')) throw new KitFailure('navigateBack:fail the page stays')
    // Behind the back key nobody taps: who goes back by it may scroll on at once.
    if (options.source !== 'system') ignoreTaps()
    const closing = listed.slice(Math.max(1, listed.length - (options.delta ?? 1)))
    const { kind, duration } = top.animation
    closing.forEach(closingAtOnce)
    closings.set(top, {
      kind: options.animationType ? opposite(options.animationType) : kind,
      duration: options.animationDuration ?? duration,
    })
    await leave(closing)
    topPage()?.show()
    return { answer: undefined, moved: top }
  })
}

/** Any page of the list, counted from the bottom, without an animation. */
export function closePage(index: number): void {
  const page = listed[index]
  if (!page) return
  turn = turn.then(async () => {
    if (!listed.includes(page) || listed.length < 2) return
    const wasOnTop = topPage() === page
    await leave([closingAtOnce(page)])
    if (wasOnTop) topPage()?.show()
    settle()
  })
}

function closingAtOnce(page: Page): Page {
  closings.set(page, { kind: 'none', duration: 0 })
  return page
}

/** Opens the entry page of a start: the app's first show comes before that page loads. */
export async function openEntryPage(url: string, firstShow: () => void): Promise<void> {
  const { page } = await makePage('reLaunch', url, 'none')
  turn = turn.then(() => enter(page, firstShow))
  await turn
  settle()
}
