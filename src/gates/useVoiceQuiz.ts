import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useVoiceSurface } from '../voice/hooks'
import { SpokenAnswers } from './SpokenAnswers'

/** A voice surface on which a teacher asks and the pupil answers. It never takes the voice from another host. */
export function useVoiceQuiz(key: string) {
  const [answers] = useState(() => new SpokenAnswers())
  const voice = useVoiceSurface(key, {
    onUtterance: answers.hear,
    onStreamText: answers.hear,
    onNotice: answers.notice,
  })
  const { surface } = voice
  useLayoutEffect(() => answers.attach(surface), [answers, surface])
  return { ...voice, answers, ...useStore(answers.state) }
}

export type VoiceQuiz = ReturnType<typeof useVoiceQuiz>
