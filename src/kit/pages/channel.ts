import { copyOf } from '../copy'
import { shielded } from '../errors'

/**
 * Messages between a page and the one it opened. Their owner declares them beside his code:
 * `declare module '@/kit/pages' { interface ChannelMessages { profileSaved: void } }`
 */
// eslint-disable-next-line @typescript-eslint/no-empty-object-type
export interface ChannelMessages {}

type Name = keyof ChannelMessages
type Payload<N extends Name> = ChannelMessages[N] extends void ? [] : [payload: ChannelMessages[N]]
type Listener<N extends Name> = (payload: ChannelMessages[N]) => void

/** One end: what is sent here is heard at the other end, kept there until its first listener comes. */
export class EventChannel {
  private peer?: EventChannel
  private readonly listeners = new Map<PropertyKey, Set<(payload: never) => void>>()
  private readonly kept = new Map<PropertyKey, unknown[]>()

  static pair(): [opener: EventChannel, opened: EventChannel] {
    const [opener, opened] = [new EventChannel(), new EventChannel()]
    opener.peer = opened
    opened.peer = opener
    return [opener, opened]
  }

  on<N extends Name>(name: N, listener: Listener<N>): void {
    this.listeners.set(name, (this.listeners.get(name) ?? new Set()).add(listener))
    const kept = this.kept.get(name) ?? []
    this.kept.delete(name)
    for (const payload of kept) shielded(listener, payload as never)
  }

  off<N extends Name>(name: N, listener: Listener<N>): void {
    this.listeners.get(name)?.delete(listener)
  }

  emit<N extends Name>(name: N, ...[payload]: Payload<N>): void {
    this.peer?.receive(name, copyOf(payload))
  }

  /** From now on nothing sent to this end arrives; what this end sends still does. */
  close(): void {
    if (this.peer) this.peer.peer = undefined
  }

  private receive(name: PropertyKey, payload: unknown): void {
    const listeners = [...(this.listeners.get(name) ?? [])]
    if (!listeners.length) this.kept.set(name, [...(this.kept.get(name) ?? []), payload])
    for (const listener of listeners) shielded(listener, payload as never)
  }
}
