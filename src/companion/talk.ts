/** The conversation of a running companion session, which takes the place of the page questions on its tab. */
import type { Assignment } from '../../common/records/assignment'
import { BUTTONS } from '../../common/names'
import { useMemo } from 'react'
import { useStore } from 'zustand'
import { companionMaterial } from './companionMaterial'
import type { PageQaDrawerProps } from '../ask/PageQaDrawer'
import { useRunningAssignment } from './hooks'
import { COMPANION_VOICE_STATE_TEXTS, companionElapsedMinutes, companionVoiceState } from './rules'
import { silentNoTalkText } from './modes'
import { coachDraftKey } from './CoachTalk'
import { useCompanionSession } from './session'
import { companion } from './watch'

type Talk = Omit<PageQaDrawerProps, 'block'>

const nothing = () => {}

const silentTalk = (type: string): Talk => ({
  material: undefined,
  messages: [],
  running: false,
  error: undefined,
  canRetry: false,
  continuingId: undefined,
  emptyHint: silentNoTalkText(type),
  onAsk: nothing,
  onStop: nothing,
})

/** What the board's drawer shows instead while the companion runs for this assignment; nothing otherwise. */
export function useCompanionTalk({ id, type }: Pick<Assignment, 'id' | 'type'>): Talk | undefined {
  const { mode, stage, assignmentId: running } = useCompanionSession()
  const talk = useCoachTalk()
  if (running !== id) return undefined
  // One place at a time keeps what is written and attached.
  return mode === 'silent' ? silentTalk(type) : stage ? undefined : talk
}

/** The coach's conversation as a drawer shows it. */
export function useCoachTalk(): Talk {
  const { talk, speaker } = companion
  const { messages, asking, askError } = useStore(talk.state)
  const recognizing = useStore(talk.voice.state, (state) => state.recognizing > 0)
  const { speakingId, isPlaying } = useStore(speaker.state)
  const active = useStore(talk.voice.call.state, ({ phase }) => phase !== 'off')
  const hearing = useStore(talk.voice.call.vad.state, ({ userSpeaking }) => userSpeaking)
  const sleeping = useStore(talk.voice.call.sleep.state, (state) => state.sleeping)
  const assignment = useRunningAssignment()
  const minutes = useStore(companion.state, ({ now }) => companionElapsedMinutes(assignment?.companion, now))
  const material = useMemo(
    () => companionMaterial(assignment, (assignment?.companion?.startedAt ?? 0) + minutes * 60_000),
    [assignment, minutes],
  )
  const phase = companionVoiceState({
    recognizing,
    hearing,
    speaking: isPlaying || !!speakingId?.startsWith('cmp-'),
    asking,
    hasText: !!messages.findLast(({ role }) => role === 'ai')?.text,
  })
  return {
    material,
    messages,
    running: asking,
    error: askError,
    canRetry: false,
    continuingId: undefined,
    voiceKey: coachDraftKey(assignment?.id),
    headingTitle: BUTTONS.ask,
    onAsk: (text, _focus, images) => void talk.say(text, images),
    onStop: () => talk.stopAsk(),
    callPhase: active && !sleeping ? { key: phase, label: COMPANION_VOICE_STATE_TEXTS[phase] } : undefined,
    companionCall: {
      active,
      onToggle: () => talk.toggleCall(),
      userSpeaking: hearing,
      recognizing,
      sleeping,
      speakingId,
      onSpeak: ({ text, id }) => void speaker.toggle(text, id),
      onSilence: () => speaker.stop(),
    },
  }
}
