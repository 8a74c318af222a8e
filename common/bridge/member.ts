import type {
  EventChannel,
  Events,
  MessageChannel,
  Messages,
  RequestChannel,
  Requests,
  SyncChannel,
  SyncRequests,
} from './contract'

type Fn = (...args: never[]) => unknown
type Unsubscribe = () => void

/** How one member of a bridge object reaches the main process; `call` is the type that the page sees. */
export type Member<Call extends Fn = Fn> = (
  | { kind: 'request' | 'message' | 'sync'; channel: string; shape?: (...args: never[]) => unknown[] }
  | { kind: 'event'; channel: string; pick?: (...values: never[]) => unknown[] }
  | { kind: 'progress'; channel: string; event: string }
) & { readonly call?: Call }

type Answer<C extends RequestChannel> = Promise<Awaited<ReturnType<Requests[C]>>>

/** A request; `shape` turns the page's arguments into those of the channel where the two differ. */
export function request<C extends RequestChannel>(
  channel: C,
): Member<(...args: Parameters<Requests[C]>) => Answer<C>>
export function request<C extends RequestChannel, A extends unknown[]>(
  channel: C,
  shape: (...args: A) => Parameters<Requests[C]>,
): Member<(...args: A) => Answer<C>>
export function request(channel: string, shape?: (...args: never[]) => unknown[]): Member {
  return { kind: 'request', channel, shape }
}

export function message<C extends MessageChannel>(channel: C): Member<Messages[C]> {
  return { kind: 'message', channel }
}

/** The answer of a synchronous request is always true and not worth passing on. */
export function sync<C extends SyncChannel>(
  channel: C,
): Member<(...args: Parameters<SyncRequests[C]>) => void> {
  return { kind: 'sync', channel }
}

/** A subscription; `pick` turns the event's values into those that the callback receives. */
export function event<E extends EventChannel>(
  channel: E,
): Member<(callback: (...values: Events[E]) => void) => Unsubscribe>
export function event<E extends EventChannel, V extends unknown[]>(
  channel: E,
  pick: (...values: Events[E]) => V,
): Member<(callback: (...values: V) => void) => Unsubscribe>
export function event(channel: string, pick?: (...values: never[]) => unknown[]): Member {
  return { kind: 'event', channel, pick }
}

/** A request whose progress event reaches the given callback for as long as the request runs. */
export function withProgress<C extends RequestChannel, E extends EventChannel>(
  channel: C,
  progress: E,
): Member<(onProgress?: (...values: Events[E]) => void) => Answer<C>> {
  return { kind: 'progress', channel, event: progress }
}

export type Table = Record<string, Member>

/** The object that a page finds in its global scope. */
export type BridgeOf<T> = {
  [K in keyof T]: T[K] extends { readonly call?: infer Call } ? NonNullable<Call> : never
}
