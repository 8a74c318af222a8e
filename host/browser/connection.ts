// One conversation with the browser over its DevTools pipe: no port that another program could reach.
import type { Readable, Writable } from 'node:stream'

export type Params = Record<string, unknown>
export type Listener = (params: never, session: string | undefined) => void

type Message = {
  id?: number
  method?: string
  params?: Params
  result?: unknown
  error?: { message: string }
  sessionId?: string
}
type Waiting = { method: string; resolve: (result: never) => void; reject: (error: Error) => void }

export class Connection {
  readonly #waiting = new Map<number, Waiting>()
  readonly #listeners = new Map<string, Set<Listener>>()
  #id = 0
  #closed = false
  #parts: Buffer[] = []

  constructor(
    private readonly output: Writable,
    input: Readable,
  ) {
    input.on('data', (chunk: Buffer) => this.#read(chunk))
    input.on('close', () => this.#end())
    // A browser that has just ended makes the next write fail; its end is reported by the process itself.
    output.on('error', () => this.#end())
    input.on('error', () => this.#end())
  }

  /** Asks the browser, or one page of it, for something; rejects when it has gone. */
  send<T = Params>(method: string, params: Params = {}, session?: string): Promise<T> {
    if (this.#closed) return Promise.reject(new Error(`${method}: the browser has ended`))
    const id = ++this.#id
    this.output.write(JSON.stringify({ id, method, params, sessionId: session }) + '\0')
    return new Promise((resolve, reject) => this.#waiting.set(id, { method, resolve, reject }))
  }

  /** Listens to one kind of event, of the browser itself or of the page behind `session`. */
  on(method: string, listener: Listener, session?: string): void {
    const key = `${session ?? ''} ${method}`
    const known = this.#listeners.get(key)
    if (known) known.add(listener)
    else this.#listeners.set(key, new Set([listener]))
  }

  forget(session: string): void {
    for (const key of this.#listeners.keys()) if (key.startsWith(`${session} `)) this.#listeners.delete(key)
  }

  #read(chunk: Buffer): void {
    let start = 0
    for (let end = chunk.indexOf(0); end >= 0; end = chunk.indexOf(0, start)) {
      this.#parts.push(chunk.subarray(start, end))
      const text = (this.#parts.length === 1 ? this.#parts[0]! : Buffer.concat(this.#parts)).toString()
      this.#parts = []
      start = end + 1
      this.#take(JSON.parse(text) as Message)
    }
    if (start < chunk.length) this.#parts.push(chunk.subarray(start))
  }

  #take(message: Message): void {
    if (message.id === undefined) {
      const key = `${message.sessionId ?? ''} ${message.method}`
      for (const listener of this.#listeners.get(key) ?? []) {
        try {
          listener((message.params ?? {}) as never, message.sessionId)
        } catch (error) {
          // Reported like every error of the application, but the messages behind this one must still be read.
          queueMicrotask(() => {
            throw error
          })
        }
      }
      return
    }
    const waiting = this.#waiting.get(message.id)
    this.#waiting.delete(message.id)
    if (message.error) waiting?.reject(new Error(`${waiting.method}: ${message.error.message}`))
    else waiting?.resolve(message.result as never)
  }

  #end(): void {
    this.#closed = true
    for (const { method, reject } of this.#waiting.values()) {
      reject(new Error(`${method}: the browser has ended`))
    }
    this.#waiting.clear()
  }
}
