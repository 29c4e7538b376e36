import '@/kit/gesture-binding'
import { type MaybeRefOrGetter, onScopeDispose, toValue } from 'vue'
import { elementOf, type Target } from '@/kit/elements'
import type { BindingEntry, BindingEvent, BindRequest, BoundProperty } from '@/kit/gesture-binding'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'

/** What a handler of `bind` also gets. */
interface Context {
  token?: string
  eventType: string
  unbind: () => void
}
type Handler = (event: BindingEvent, context: Context) => void

/** `onStart` is for the state "start", and so on. "fail" counts as "cancel". */
interface Handlers {
  /** Called first, for every event. */
  onEvent?: Handler
  onState?: Record<string, Handler>
  onStart?: Handler
  onMove?: Handler
  onTurn?: Handler
  onEnd?: Handler
  onCancel?: Handler
  onExit?: Handler
  onIntercept?: Handler
  onUnknownState?: (state: string, event: BindingEvent, context: Context) => void
}

type End = (
  x: number,
  y: number,
  velocityX: number | undefined,
  velocityY: number | undefined,
  event: BindingEvent,
) => void

interface PanOptions {
  /** The element that is touched; by default the hook's own. */
  anchor?: Target
  props?: BindingEntry[]
  onEvent?: (event: BindingEvent) => void
  onState?: Record<string, (event: BindingEvent) => void>
  onStart?: (event: BindingEvent) => void
  onMove?: (x: number, y: number, event: BindingEvent) => void
  /** Called however the pan ends, before `onCancel` or `onExit`. */
  onEnd?: End
  onCancel?: End
  onExit?: End
}

type Listener = (event: BindingEvent) => void

interface TimingOptions {
  props?: BindingEntry[]
  /** In ms. */
  duration?: number
  /** When the run ends, if not after `duration`. */
  exitExpression?: string
  anchor?: Target
  onEvent?: Listener
  onStart?: Listener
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

const finite = (value: unknown) => (Number.isFinite(value) ? (value as number) : undefined)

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
    if (!token) return
    try {
      binding?.unbind({ token, eventType })
    } catch (error) {
      log.warn('the binding was not ended:', error)
    }
  }

  function unbind(): void {
    if (held) unbindByToken(held.token, held.eventType)
    held = undefined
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

  /** Returns undefined if nothing was bound. */
  function bind(request: BindRequest, handler: Listener | Handlers) {
    const { eventType } = request
    if (!binding || !eventType || hasEnded) return undefined
    unbind()
    try {
      const answer = binding.bind(
        request,
        typeof handler === 'function' ? handler : (event) => dispatch(handler, eventType, event),
      )
      held = answer?.token ? { token: answer.token, eventType } : undefined
      return answer
    } catch (error) {
      log.warn('nothing was bound:', error)
      return undefined
    }
  }

  function bindPan(options: PanOptions) {
    const anchor = getAnchor(options.anchor)
    if (!anchor) return undefined
    let [x, y] = [0, 0]
    return bind({ anchor, eventType: 'pan', props: options.props ?? [] }, (event) => {
      const { state, deltaX, deltaY, velocityX, velocityY } = event
      options.onEvent?.(event)
      if (!state) return
      options.onState?.[state]?.(event)
      if (state === 'start') {
        x = y = 0
        return options.onStart?.(event)
      }

      const isOver = ENDS.includes(state)
      const hasMoved = finite(deltaX) !== undefined || finite(deltaY) !== undefined
      x = finite(deltaX) ?? x
      y = finite(deltaY) ?? y
      if (!isOver) {
        if (hasMoved || state === 'move' || state === 'turn') options.onMove?.(x, y, event)
        return
      }

      const end = [x, y, finite(velocityX), finite(velocityY), event] as const
      options.onEnd?.(...end)
      if (state === 'cancel' || state === 'fail') options.onCancel?.(...end)
      if (state === 'exit') options.onExit?.(...end)
    })
  }

  /** Resolves when the run has ended, at once if there is none. A run that is replaced never resolves. */
  function runTiming(
    options: BindingEntry[] | TimingOptions,
    duration = 0,
    onComplete?: Listener,
  ): Promise<BindingEvent | undefined> {
    const run: TimingOptions = Array.isArray(options) ? { props: options, duration, onComplete } : options
    const time = Math.max(finite(run.duration) ?? 0, 0)
    return new Promise((resolve) => {
      const request = {
        anchor: getAnchor(run.anchor),
        eventType: 'timing' as const,
        exitExpression: run.exitExpression || `t>${time}`,
        props: run.props ?? [],
      }

      const answer = bind(request, (event) => {
        const { state } = event
        run.onEvent?.(event)
        if (state === 'start') return run.onStart?.(event)
        if (!state || !ENDS.includes(state)) {
          const t = finite(event.t) ?? 0
          return run.onUpdate?.(time ? Math.min(t / time, 1) : 0, t, event)
        }
        if (state === 'end') run.onEnd?.(event)
        else if (state === 'exit') run.onExit?.(event)
        else run.onCancel?.(event)
        run.onComplete?.(event)
        resolve(event)
      })
      if (!answer) resolve(undefined)
    })
  }

  return {
    getGestureBinding: () => binding,
    isSupported: () => binding !== undefined,
    ...{ getAnchor, bind, bindPan, runTiming, unbindByToken, unbind },
  }
}
