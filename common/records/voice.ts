export interface AsrUtterance {
  text: string
  startMs: number
  endMs: number
  definite: boolean
}

export interface AsrStreamResult {
  text: string
  utterances: AsrUtterance[]
  final: boolean
}

export interface AsrStreamStopReply {
  ok: boolean
  /** Whole seconds of audio that were counted. */
  seconds: number
  result: AsrStreamResult | null
}

export type KwsStartReply = { ok: true } | { ok: false; reason: string }
