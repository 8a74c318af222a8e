/** Reads the replies of a call aloud while they are being written, each once. */
import { STOPPED_TEXT, type ChatMessage } from '../conversation/messages'
import type { Speaker } from '../voice/Speaker'

interface Conversation {
  calling: boolean
  running: boolean
  messages: readonly ChatMessage[]
}

const newestReply = (messages: readonly ChatMessage[]) =>
  messages.findLast(
    ({ role, text, pending, interrupted }) =>
      role === 'ai' && !pending && text && !(interrupted && text === STOPPED_TEXT),
  )

export class ReplyReader {
  /** The newest reply that was dealt with, and how much of it the speaker has. */
  #reply = { id: '', fed: 0 }
  #reading = false
  #calling = false
  #running = false

  constructor(
    private readonly speaker: Pick<Speaker, 'tryBegin' | 'streamFeed' | 'streamEnd' | 'getStreamingId'>,
  ) {}

  update({ calling, running, messages }: Conversation): void {
    const reply = newestReply(messages)
    // What was there before the call, or came from the disk during it, is nobody's answer.
    const answer = this.#calling && calling && (running || this.#running)
    this.#calling = calling
    this.#running = running
    if (!calling || !reply) return
    if (reply.id !== this.#reply.id) {
      this.#reply = { id: reply.id, fed: 0 }
      this.#reading = answer && this.speaker.tryBegin(reply.id)
    }
    // Whoever interrupted a reading doesn't want to hear it from the top again.
    if (this.speaker.getStreamingId() !== reply.id) this.#reading = false
    if (!this.#reading) return
    this.speaker.streamFeed(reply.text.slice(this.#reply.fed))
    this.#reply.fed = reply.text.length
    if (running) return
    this.speaker.streamEnd()
    this.#reading = false
  }
}
