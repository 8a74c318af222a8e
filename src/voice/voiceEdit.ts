/** What a screen shows whose text is written by talking: the last lines that were said, and what happens right now. */
export interface VoiceTurn {
  id: number
  role: 'me' | 'ai'
  text: string
}

const TURN_CAP = 8

export function appendVoiceTurn(
  turns: readonly VoiceTurn[],
  role: VoiceTurn['role'],
  text: string,
  cap = TURN_CAP,
): readonly VoiceTurn[] {
  const said = text.trim()
  if (!said) return turns
  return [...turns, { id: (turns.at(-1)?.id ?? 0) + 1, role, text: said }].slice(-Math.max(1, cap))
}

interface VoiceEditState {
  calling: boolean
  userSpeaking: boolean
  asrPending: boolean
  /** The text is being rewritten. */
  busy: boolean
  lastSaid: string
}

export function voiceEditStatus(state: VoiceEditState): { phase: string; text: string } {
  const { calling, userSpeaking, asrPending, busy } = state
  const said = state.lastSaid.trim()
  if (calling && userSpeaking) return { phase: 'hearing', text: '● 正在听你说…' }
  if (asrPending) return { phase: 'asr', text: '正在把你刚才说的转成文字…' }
  if (busy) return { phase: 'busy', text: said ? `我说：${said}（正在按这句改稿…）` : '正在按你说的改…' }
  if (said) return { phase: 'said', text: `我说：${said}` }
  return calling ? { phase: 'idle', text: '正在听你说，直接开口就行。' } : { phase: 'off', text: '' }
}
