// The main process's end of one document's bridge. A reload brings another document with a link of its own.
import type { WebSocket } from 'ws'
import { pack, unpack } from './codec'
import { compose, post, reader, type Head, type Message } from './wire'

/** How long a synchronous request waits for what was sent before it. */
const ARRIVAL_MS = 2000

type AsText = { text: string; bytes: string[] }
export type Question = AsText & {
  secret: string
  document: string
  sent: number
  earlier: (AsText & { seq: number; head: Head })[]
  channel: string
}

const fromText = ({ text, bytes }: AsText): unknown =>
  unpack({ text, bytes: bytes.map((part) => new Uint8Array(Buffer.from(part, 'base64'))) })

export const answerText = (value: unknown): string => {
  const { text, bytes } = pack(value)
  const parts = bytes.map((part) =>
    Buffer.from(part.buffer, part.byteOffset, part.byteLength).toString('base64'),
  )
  return JSON.stringify({ text, bytes: parts })
}

export class Link {
  readonly openedAt = performance.now()
  /** False once another document has taken this one's place. */
  current = true
  #socket: WebSocket | undefined
  #waiting: Message[] = []
  #arrived = 0
  /** Up to here messages were taken out of a question; the socket may deliver them once more. */
  #taken = 0
  #onArrival = () => {}

  constructor(private readonly take: (link: Link, head: Head, value: unknown) => void) {}

  get connected(): boolean {
    return this.#socket !== undefined
  }

  connect(socket: WebSocket, closed: () => void): void {
    this.#socket = socket
    const read = reader((head, value) => this.#arrive(head, value))
    socket.on('message', (data: Buffer, binary: boolean) => read(binary ? data : data.toString()))
    socket.on('close', () => {
      this.#socket = undefined
      closed()
    })
    socket.on('error', () => socket.terminate())
    for (const message of this.#waiting.splice(0)) this.#transmit(message)
  }

  send(head: Head, value: unknown): void {
    const message = compose(head, value)
    if (this.#socket) this.#transmit(message)
    else this.#waiting.push(message)
  }

  #transmit(message: Message): void {
    post(message, (data) => this.#socket?.send(data))
  }

  #arrive(head: Head, value: unknown): void {
    const seq = ++this.#arrived
    if (head.keep) this.send({ kind: 'kept', id: seq }, null)
    if (seq > this.#taken) this.take(this, head, value)
    this.#onArrival()
  }

  /** Deals with everything that the page sent before its question, in order; answers the question's arguments. */
  async catchUp({ sent, earlier, ...question }: Question): Promise<unknown[]> {
    await this.#reach(earlier[0] ? earlier[0].seq - 1 : sent)
    for (const { seq, head, ...text } of earlier) {
      if (seq <= Math.max(this.#arrived, this.#taken)) continue
      this.#taken = seq
      this.take(this, head, fromText(text))
    }
    return fromText(question) as unknown[]
  }

  #reach(count: number): Promise<void> {
    return new Promise((resolve) => {
      const timer = setTimeout(resolve, ARRIVAL_MS)
      this.#onArrival = () => {
        if (Math.max(this.#arrived, this.#taken) < count) return
        clearTimeout(timer)
        this.#onArrival = () => {}
        resolve()
      }
      this.#onArrival()
    })
  }
}
