// The form of a message between a page and the main process: one text, followed by its byte arrays as they are.
import { pack, unpack, type Packed } from './codec'

type Kind =
  // from the page
  | 'invoke'
  | 'send'
  | 'note'
  // to the page
  | 'reply'
  | 'fail'
  | 'event'
  | 'kept'
  | 'ping'
  | 'menu'
  | 'keys'

export type Head = { kind: Kind; id?: number; name?: string; keep?: boolean }
export type Message = Packed & { head: Head }

export const compose = (head: Head, value: unknown): Message => ({ head, ...pack(value) })

export function post({ head, text, bytes }: Message, send: (data: string | Uint8Array) => void): void {
  send(`${JSON.stringify([head.kind, head.id, head.name, head.keep ? 1 : 0, bytes.length])}\n${text}`)
  for (const part of bytes) send(part)
}

/** Puts the parts of arriving messages together again; a socket delivers them in order. */
export function reader(take: (head: Head, value: unknown) => void): (data: string | Uint8Array) => void {
  let current: { head: Head; text: string; bytes: Uint8Array[]; missing: number } | undefined
  return (data) => {
    if (typeof data === 'string') {
      const end = data.indexOf('\n')
      const [kind, id, name, keep, missing] = JSON.parse(data.slice(0, end)) as [
        Kind,
        number,
        string,
        number,
        number,
      ]
      current = { head: { kind, id, name, keep: keep === 1 }, text: data.slice(end + 1), bytes: [], missing }
    } else if (current) {
      current.bytes.push(data)
    }
    if (!current || current.bytes.length < current.missing) return
    const { head, text, bytes } = current
    current = undefined
    take(head, unpack({ text, bytes }))
  }
}
