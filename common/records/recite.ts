import type { HistoryTurn } from './conversation'

export interface ReciteAiEditRequest {
  text: string
  instruction: string
  history: HistoryTurn[]
  /** Longer versions of the text, from before something was taken out of it. */
  earlier?: string[]
  /** The text is homework that isn't registered yet. */
  registers?: boolean
}

export interface ReciteAiEditReply {
  text: string
  reply: string
  /** Why nobody has answered, in the words of the service or the network. */
  error?: string
}
