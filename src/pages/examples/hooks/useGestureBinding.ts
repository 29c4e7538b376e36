import '@/kit/gesture-binding'
import type { BindingEntry, BindingEvent, BindRequest, BoundProperty } from '@contract/shell'
import { type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import { runAndLog } from '@/kit/errors'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'

type Listener = (event: BindingEvent) => void

interface Context {
  token?: string
  eventType: string
  unbind: () => void
}
type Handler = (event: BindingEvent, context: Context) => void

interface Handlers {
  /** Called first, for every event. */
  onEvent?: Handler
  /** By state, called after `onEvent`: `{ turn: (event) => … }`. */
  onState?: Record<string, Handler>
  onStart?: Handler
  onMove?: Handler
  onTurn?: Handler
  onEnd?: Handler
  /** Also for the state "fail". */
  onCancel?: Handler
  onExit?: Handler
  onIntercept?: Handler
  onUnknownState?: (state: string, event: BindingEvent, context: Context) => void
}

/** Gets the finger's way, in px, and its last speed, in px per second. */
type PanEnd = (
  x: number,
  y: number,
  velocityX: number | undefined,
  velocityY: number | undefined,
  event: BindingEvent,
) => void

interface PanOptions {
  /** The element that is touched, by default the hook's own. */
  anchor?: Target
  props?: BindingEntry[]
  onEvent?: Listener
  onState?: Record<string, Listener>
  onStart?: Listener
  onMove?: (x: number, y: number, event: BindingEvent) => void
  /** Called however the pan ends, before `onCancel` and `onExit`. */
  onEnd?: PanEnd
  onCancel?: PanEnd
  onExit?: PanEnd
}

interface TimingOptions extends Pick<BindRequest, 'exitExpression' | 'options'> {
  anchor?: Target
  props?: BindingEntry[]
  /** In ms. The run ends then, unless there is an `exitExpression`. */
  duration?: number
  onEvent?: Listener
  onStart?: Listener
  /** `progress` goes from 0 to 1. Only some phones report it. */
  onUpdate?: (progress: number, t: number, event: BindingEvent) => void
  onEnd?: Listener
  onCancel?: Listener
  onExit?: Listener
  /** Called however the run ends. */
  onComplete?: Listener
}

const HANDLER_OF: Record<string, Exclude<keyof Handlers, 'onEvent' | 'onState' | 'onUnknownState'>> = {
  start: 'onStart',
  move: 'onMove',
  turn: 'onTurn',
  end: 'onEnd',
  cancel: 'onCancel',
  fail: 'onCancel',
  exit: 'onExit',
  interceptor: 'onIntercept',
}
const ENDS = ['end', 'cancel', 'exit', 'fail']
const log = logger('[GestureBinding]')

/** A phone's module may send anything: what is no finite number counts as missing. */
const numberOf = (value?: number) => (Number.isFinite(value) ? value : undefined)

/** The entries for one element: `drive(box, { 'transform.translateX': 'x+0' })`. */
export const drive = (
  element: HTMLElement,
  expressions: Partial<Record<BoundProperty, string>>,
): BindingEntry[] =>
  Object.entries(expressions).map(([property, expression]) => ({
    element,
    property: property as BoundProperty,
    expression,
  }))

/**
 * Holds one binding of the gesture-binding module: the next one replaces it, also from inside its own handlers. It ends
 * with the component. Without the module nothing moves, and timing runs end at once.
 */
export function useGestureBinding(defaultAnchor?: MaybeRefOrGetter<Target>) {
  const binding = plugin('gesture-binding')
  let held: { token: string; eventType: string } | undefined
  let hasEnded = false

  const getAnchor = (target?: Target) => elementOf(target ?? toValue(defaultAnchor))

  function unbindByToken(token: string, eventType = 'pan'): void {
    if (token) runAndLog(() => binding?.unbind({ token, eventType }), log.warn)
  }

  function unbind(): void {
    const former = held
    held = undefined
    if (former) unbindByToken(former.token, former.eventType)
  }
  onScopeDispose(() => {
    unbind()
    hasEnded = true
  })

  function dispatch(handlers: Handlers, eventType: string, event: BindingEvent): void {
    const context = { token: held?.token, eventType, unbind }
    handlers.onEvent?.(event, context)
    const { state } = event
    if (!state) return
    handlers.onState?.[state]?.(event, context)
    const name = HANDLER_OF[state]
    if (name) handlers[name]?.(event, context)
    else handlers.onUnknownState?.(state, event, context)
  }

  /** Returns the module's answer; undefined if nothing was bound. */
  function bind(request: BindRequest, handler: Listener | Handlers) {
    const { eventType } = request
    if (!binding || hasEnded || !eventType) return undefined
    unbind()
    const handlers = typeof handler === 'function' ? { onEvent: handler } : handler
    const answer = runAndLog(
      () => binding.bind(request, (event) => dispatch(handlers, eventType, event)),
      log.warn,
    )
    if (answer?.token) held = { token: answer.token, eventType }
    return answer
  }

  /** Without an anchor the former binding stays. */
  function bindPan(pan: PanOptions) {
    const anchor = getAnchor(pan.anchor)
    if (!anchor) return undefined
    let [x, y] = [0, 0]
    return bind({ anchor, eventType: 'pan', props: pan.props ?? [] }, (event) => {
      const { state } = event
      pan.onEvent?.(event)
      if (!state) return
      pan.onState?.[state]?.(event)
      const [deltaX, deltaY] = [numberOf(event.deltaX), numberOf(event.deltaY)]
      ;[x, y] = state === 'start' ? [0, 0] : [deltaX ?? x, deltaY ?? y]
      if (state === 'start') return pan.onStart?.(event)
      if (!ENDS.includes(state)) {
        const hasMoved = ['move', 'turn'].includes(state) || (deltaX ?? deltaY) !== undefined
        return hasMoved ? pan.onMove?.(x, y, event) : undefined
      }
      const end = [x, y, numberOf(event.velocityX), numberOf(event.velocityY), event] as const
      pan.onEnd?.(...end)
      if (state === 'exit') pan.onExit?.(...end)
      else if (state !== 'end') pan.onCancel?.(...end)
    })
  }

  /**
   * Resolves with the last event when the run has ended, at once if there is none. A run that is replaced never
   * resolves.
   */
  function runTiming(
    run: BindingEntry[] | TimingOptions,
    duration?: number,
    onComplete?: Listener,
  ): Promise<BindingEvent | undefined> {
    const timing: TimingOptions = Array.isArray(run) ? { props: run, duration, onComplete } : run
    const time = Math.max(numberOf(timing.duration) ?? 0, 0)
    const request = {
      anchor: getAnchor(timing.anchor),
      eventType: 'timing' as const,
      exitExpression: timing.exitExpression || `t>${time}`,
      props: timing.props ?? [],
      options: timing.options,
    }
    function handle(event: BindingEvent): void {
      const { state = '' } = event
      const t = numberOf(event.t) ?? 0
      timing.onEvent?.(event)
      if (state === 'start') return timing.onStart?.(event)
      if (!ENDS.includes(state)) return timing.onUpdate?.(time && Math.min(t / time, 1), t, event)
      timing[HANDLER_OF[state] as 'onEnd' | 'onCancel' | 'onExit']?.(event)
      timing.onComplete?.(event)
    }
    return new Promise((resolve) => {
      const answer = bind(request, (event) => {
        runAndLog(() => handle(event), log.error)
        if (ENDS.includes(event.state ?? '')) resolve(event)
      })
      if (!answer) resolve(undefined)
    })
  }

  return {
    isSupported: () => binding !== undefined,
    ...{ getAnchor, bind, bindPan, runTiming, unbindByToken, unbind },
  }
}
