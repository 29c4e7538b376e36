import { copyOf } from '../copy'
import { runAndReport } from '../errors'

/**
 * Messages between a page and the page that opened it. Declare a message beside the code that sends it:
 * `declare module '@/kit/pages' { interface ChannelMessages { profileSaved: void } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ChannelMessages {}

type Name = keyof ChannelMessages
type Payload<N extends Name> = ChannelMessages[N] extends void ? [] : [payload: ChannelMessages[N]]
type Listener<N extends Name> = (payload: ChannelMessages[N]) => void

/** One end of a channel. Messages wait at the other end for its first listener. */
export class EventChannel {
  private peer?: EventChannel
  private readonly listeners = new Map<PropertyKey, Set<(payload: never) => void>>()
  private readonly waiting = new Map<PropertyKey, unknown[]>()

  static pair(): [opener: EventChannel, opened: EventChannel] {
    const [opener, opened] = [new EventChannel(), new EventChannel()]
    opener.peer = opened
    opened.peer = opener
    return [opener, opened]
  }

  on<N extends Name>(name: N, listener: Listener<N>): void {
    this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener))
    const waiting = this.waiting.get(name) ?? []
    this.waiting.delete(name)
    for (const payload of waiting) runAndReport(listener, payload as never)
  }

  off<N extends Name>(name: N, listener: Listener<N>): void {
    this.listeners.get(name)?.delete(listener)
  }

  emit<N extends Name>(name: N, ...[payload]: Payload<N>): void {
    this.peer?.receive(name, copyOf(payload))
  }

  /** Stops receiving; sending still works. */
  close(): void {
    if (this.peer) this.peer.peer = undefined
  }

  private receive(name: PropertyKey, payload: unknown): void {
    const listeners = [...(this.listeners.get(name) ?? [])]
    if (!listeners.length) this.waiting.set(name, [...(this.waiting.get(name) ?? []), payload])
    for (const listener of listeners) runAndReport(listener, payload as never)
  }
}
