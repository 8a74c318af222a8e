import type { HistoryTurn } from './conversation'

export interface ReciteAiEditRequest {
  text: string
  instruction: string
  history: HistoryTurn[]
}

export interface ReciteAiEditReply {
  text: string
  reply: string
}
