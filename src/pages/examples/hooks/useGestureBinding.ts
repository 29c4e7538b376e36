import '@/kit/gesture-binding'
import { onScopeDispose } from 'vue'
import { runAndLog } from '@/kit/errors'
import type { BindingEntry, BindingEvent, BindRequest, BoundProperty } from '@/kit/gesture-binding'
import { logger } from '@/kit/log'
import { plugin } from '@/kit/plugins'

interface PanOptions {
  /** The element that is touched. */
  anchor: HTMLElement
  props: BindingEntry[]
  /** The finger's way, in px. */
  onMove?: (x: number, y: number) => void
  onEnd: (x: number, y: number) => void
}

const ENDS = ['end', 'cancel', 'exit', 'fail']
const log = logger('[GestureBinding]')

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
export function useGestureBinding() {
  const binding = plugin('gesture-binding')
  let held: { token: string; eventType: string } | undefined
  let hasEnded = false

  function unbind(): void {
    const former = held
    held = undefined
    if (former) runAndLog(() => binding?.unbind(former), log.warn)
  }
  onScopeDispose(() => {
    unbind()
    hasEnded = true
  })

  /** Returns whether anything was bound. */
  function bind(request: BindRequest, handle: (event: BindingEvent) => void): boolean {
    if (!binding || hasEnded) return false
    unbind()
    const token = runAndLog(() => binding.bind(request, handle)?.token, log.warn)
    if (token) held = { token, eventType: request.eventType }
    return held !== undefined
  }

  function bindPan({ anchor, props, onMove, onEnd }: PanOptions): boolean {
    let [x, y] = [0, 0]
    return bind({ anchor, eventType: 'pan', props }, ({ state = '', deltaX = x, deltaY = y }) => {
      ;[x, y] = [deltaX, deltaY]
      if (ENDS.includes(state)) onEnd(x, y)
      else if (state !== 'start') onMove?.(x, y)
    })
  }

  /** Resolves when the run has ended, at once if there is none. A run that is replaced never resolves. */
  const runTiming = (props: BindingEntry[], duration: number): Promise<void> =>
    new Promise((resolve) => {
      const request = { eventType: 'timing' as const, exitExpression: `t>${duration}`, props }
      const isBound = bind(request, ({ state = '' }) => {
        if (ENDS.includes(state)) resolve()
      })
      if (!isBound) resolve()
    })

  return { isSupported: () => binding !== undefined, bindPan, runTiming, unbind }
}
