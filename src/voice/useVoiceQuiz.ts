import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { useVoiceSurface } from './hooks'
import { SpokenAnswers } from './SpokenAnswers'
import type { VoiceSurfaceOptions } from './VoiceSurface'

/** A voice surface on which a teacher asks and the pupil answers. Unless told otherwise it takes every word as it is. */
export function useVoiceQuiz(key: string, options?: Partial<VoiceSurfaceOptions>) {
  const [answers] = useState(() => new SpokenAnswers())
  const voice = useVoiceSurface(key, {
    onUtterance: answers.hear,
    onStreamText: answers.hear,
    onNotice: answers.notice,
    ...options,
  })
  const { surface } = voice
  useLayoutEffect(() => answers.attach(surface), [answers, surface])
  return { ...voice, answers, ...useStore(answers.state) }
}

export type VoiceQuiz = ReturnType<typeof useVoiceQuiz>
