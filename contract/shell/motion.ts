export type AnimationStyles = Partial<
  Record<'transform' | 'opacity' | 'backgroundColor' | 'width' | 'height', string | number>
>

export interface AnimationPlugin {
  /**
   * `timingFunction`: the name of a curve or "cubic-bezier(…)". The end values stay until a bound style changes them.
   */
  transition(
    element: HTMLElement,
    step: { styles: AnimationStyles; duration?: number; timingFunction?: string; delay?: number },
    answer?: () => void,
  ): void
}

export type TransformPart = 'translateX' | 'translateY' | 'rotateZ' | 'scale'
export type BoundProperty = `transform.${TransformPart}` | 'opacity' | 'background-color' | 'width' | 'height'

export interface BindingEntry {
  element: HTMLElement
  property: BoundProperty
  expression: string
}

export interface BindRequest {
  /** A pan follows the finger that is down, and later ones that touch this element. */
  anchor?: HTMLElement
  eventType: 'pan' | 'timing'
  props: BindingEntry[]
  /** Ends a timing run as soon as it is true. */
  exitExpression?: string
  /** Passed on to the phone's module; the build's own ignores it. */
  options?: object
}

export interface BindingEvent {
  /** "start", "move", "end" or "cancel" of a pan, "start" or "exit" of a timing run; phones know more. */
  state?: string
  /** The finger's way, in px, and its speed, in px per second. */
  deltaX?: number
  deltaY?: number
  velocityX?: number
  velocityY?: number
  /** Time since the start of a timing run, in ms. */
  t?: number
}

/**
 * Moves elements by expressions: with the finger ("pan"), or with the time ("timing"). The elements don't wait for the
 * app, which only hears of it.
 */
export interface GestureBindingPlugin {
  bind(request: BindRequest, report: (event: BindingEvent) => void): { token?: string } | undefined
  /** What the binding has moved stays where it is. */
  unbind(binding: { token: string; eventType: string }): void
}
