import type { BindingEvent, BoundProperty, GestureBindingPlugin, TransformPart } from '@contract/shell'
import { standIn } from '../plugins'
import { parseExpression, type Variables } from './expression'

const TRANSFORMS: Record<TransformPart, string> = {
  translateX: 'px',
  translateY: 'px',
  rotateZ: 'deg',
  scale: '',
}

const AT_REST: Variables = { x: 0, y: 0, t: 0 }

/** The parts of an element's transform, which different bindings can set. */
const transforms = new WeakMap<HTMLElement, Partial<Record<TransformPart, string>>>()

function write(element: HTMLElement, property: BoundProperty, value: number | string): void {
  if (property.startsWith('transform.')) {
    const name = property.slice('transform.'.length) as TransformPart
    const parts = { ...transforms.get(element), [name]: `${name}(${value}${TRANSFORMS[name]})` }
    transforms.set(element, parts)
    const order = Object.keys(TRANSFORMS) as TransformPart[]
    element.style.transform = order.map((part) => parts[part] ?? '').join(' ')
  } else {
    const isLength = property === 'width' || property === 'height'
    element.style.setProperty(property, `${value}${isLength ? 'px' : ''}`)
  }
}

interface Finger {
  x: number
  y: number
  time: number
}

const fingerOf = ({ clientX: x, clientY: y, timeStamp: time }: PointerEvent): Finger => ({ x, y, time })

/** The finger that is down: a long press binds when its finger has long been there. */
let finger: Finger | undefined

type Move = (variables: Variables) => void
type Report = (event: BindingEvent) => void

/** A finger that hasn't moved for this time, in ms, has no speed. */
const REST_TIME = 100
const STILL = { velocityX: 0, velocityY: 0 }

function followFinger(anchor: HTMLElement | undefined, move: Move, report: Report): () => void {
  const listening = new AbortController()
  const { signal } = listening
  let start: Finger | undefined
  let last: Finger
  let velocity = STILL

  const begin = (at: Finger) => {
    start = last = at
    velocity = STILL
    move(AT_REST)
    // The caller gets its token first.
    queueMicrotask(() => signal.aborted || report({ state: 'start', deltaX: 0, deltaY: 0 }))
  }

  const follow = (state: 'move' | 'end' | 'cancel') => (event: PointerEvent) => {
    if (!start || !event.isPrimary) return
    // A cancelled finger has no place.
    const now = state === 'cancel' ? last : fingerOf(event)
    const [deltaX, deltaY] = [now.x - start.x, now.y - start.y]
    const time = event.timeStamp - last.time
    if (state === 'move') {
      const seconds = Math.max(time, 1) / 1000
      velocity = { velocityX: (now.x - last.x) / seconds, velocityY: (now.y - last.y) / seconds }
      last = now
      move({ x: deltaX, y: deltaY, t: 0 })
    } else {
      // It is lifted where it was last, so its last move tells the speed.
      if (time > REST_TIME) velocity = STILL
      start = undefined
    }
    report({ state, deltaX, deltaY, ...velocity })
  }
  addEventListener('pointermove', follow('move'), { signal })
  addEventListener('pointerup', follow('end'), { signal })
  addEventListener('pointercancel', follow('cancel'), { signal })
  anchor?.addEventListener('pointerdown', (event) => event.isPrimary && begin(fingerOf(event)), { signal })
  if (finger) begin(finger)
  return () => listening.abort()
}

function runInTime(isOver: (variables: Variables) => boolean, move: Move, report: Report): () => void {
  const start = performance.now()
  let isStarted = false
  const step = () => {
    const t = performance.now() - start
    const now = { ...AT_REST, t }
    move(now)
    frame = requestAnimationFrame(step)
    if (!isStarted) report({ state: 'start', t })
    isStarted = true
    if (!isOver(now)) return
    cancelAnimationFrame(frame)
    report({ state: 'exit', t })
  }

  let frame = requestAnimationFrame(step)
  return () => cancelAnimationFrame(frame)
}

function gestureBinding(): GestureBindingPlugin {
  const watch = (type: 'pointerdown' | 'pointermove' | 'pointerup' | 'pointercancel') =>
    addEventListener(
      type,
      (event) => {
        if (!event.isPrimary || (type === 'pointermove' && !finger)) return
        finger = type === 'pointerdown' || type === 'pointermove' ? fingerOf(event) : undefined
      },
      { capture: true },
    )
  watch('pointerdown')
  watch('pointermove')
  watch('pointerup')
  watch('pointercancel')

  const ends = new Map<string, () => void>()
  let bindings = 0
  return {
    bind({ anchor, eventType, props, exitExpression = 't>0' }, report) {
      const entries = props.map((entry) => ({ ...entry, valueAt: parseExpression(entry.expression) }))
      const isOver = parseExpression(exitExpression)
      const move: Move = (variables) => {
        for (const { element, property, valueAt } of entries) write(element, property, valueAt(variables))
      }

      const token = String(++bindings)
      const end =
        eventType === 'pan'
          ? followFinger(anchor, move, report)
          : runInTime((variables) => Boolean(isOver(variables)), move, report)
      ends.set(token, end)
      return { token }
    },
    unbind({ token }) {
      ends.get(token)?.()
      ends.delete(token)
    },
  }
}

standIn('gesture-binding', gestureBinding)
