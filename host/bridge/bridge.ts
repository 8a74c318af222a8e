// All bridges of one window: of the document it shows, and for a moment of the one before.
import type { WebSocket } from 'ws'
import { Link, type Question } from './link'
import type { Head } from './wire'

/** Enough for every event that can pile up while a page loads. */
const MOST_WAITING = 1000

export class Bridge {
  readonly #links = new Map<string, Link>()
  #newest: Link | undefined
  /** Events for a document that has not connected yet. */
  #waiting: [Head, unknown][] = []

  constructor(private readonly take: (link: Link, head: Head, value: unknown) => void) {}

  get connected(): boolean {
    return this.#newest !== undefined
  }

  #linkOf(document: string): Link {
    const known = this.#links.get(document)
    if (known) return known
    const link = new Link(this.take)
    this.#links.set(document, link)
    return link
  }

  connect(document: string, socket: WebSocket): void {
    const link = this.#linkOf(document)
    link.connect(socket, () => {
      this.#links.delete(document)
      if (this.#newest === link) this.#newest = undefined
    })
    this.#newest = link
    for (const [head, value] of this.#waiting.splice(0)) link.send(head, value)
  }

  send(head: Head, value: unknown): void {
    if (this.#newest) this.#newest.send(head, value)
    else if (this.#waiting.length < MOST_WAITING) this.#waiting.push([head, value])
  }

  /** What came before `time` belongs to a document that the window no longer shows. */
  retire(time: number): void {
    for (const link of this.#links.values()) if (link.openedAt < time) link.current = false
  }

  async question(question: Question): Promise<{ link: Link; args: unknown[] }> {
    const link = this.#linkOf(question.document)
    return { link, args: await link.catchUp(question) }
  }
}
