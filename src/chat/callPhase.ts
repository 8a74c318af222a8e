/** What happens in the live call right now, as the pupil experiences it. */
import { useStore } from 'zustand'
import { mainSpeaker } from './mainChat'
import { useMainMessages } from './mainMessages'
import { mainVoice } from './mainVoice'

export type CallPhase = 'connecting' | 'sleeping' | 'hearing' | 'speaking' | 'thinking' | 'listening'

/** Nothing while no call is on. */
export function useMainCallPhase(): CallPhase | undefined {
  const phase = useStore(mainVoice.call.state, (state) => state.phase)
  const sleeping = useStore(mainVoice.call.sleep.state, (state) => state.sleeping)
  const hearing = useStore(mainVoice.call.vad.state, ({ userSpeaking }) => userSpeaking)
  const speaking = useStore(mainSpeaker.state, ({ isPlaying }) => isPlaying)
  const thinking = useMainMessages().some(({ pending, writing }) => pending ?? writing)
  if (phase === 'off') return undefined
  if (phase === 'starting') return 'connecting'
  if (sleeping) return 'sleeping'
  if (hearing) return 'hearing'
  if (speaking) return 'speaking'
  return thinking ? 'thinking' : 'listening'
}
