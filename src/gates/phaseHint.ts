export type GatePhase = 'idle' | 'prep' | 'ask' | 'wait' | 'judge' | 'done' | 'error'

interface Happening {
  userSpeaking: boolean
  /** What was said is being turned into text. */
  asrPending: boolean
  /** The teacher model works on an answer. */
  thinking: boolean
  speaking: boolean
}

/** The one thing that the pupil should know right now. */
export function callPhaseHint(phase: GatePhase, now: Happening): { phase: string; text: string } {
  if (now.userSpeaking) return { phase: 'hearing', text: '● 你在说…我听着呢' }
  if (now.asrPending) return { phase: 'asr', text: '语音识别中…正在把你说的话转成文字' }
  if (now.thinking) return { phase: 'thinking', text: '正在思考…稍等一下就好' }
  if (now.speaking) return { phase: 'speaking', text: '老师正在讲，听完再开口' }
  if (phase === 'wait') return { phase: 'waiting', text: '轮到你了，直接开口说就行' }
  if (phase === 'ask' || phase === 'prep') return { phase: 'speaking', text: '老师正在说…' }
  if (phase === 'done' || phase === 'error') return { phase: 'idle', text: '' }
  return { phase: 'idle', text: '准备中…' }
}
