import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { askTakeover } from './hold'
import { useVoiceSurface } from './hooks'
import { SpokenAnswers } from './SpokenAnswers'
import type { VoiceSurfaceOptions } from './VoiceSurface'

/**
 * Where an answer is awaited every word may be one: also "可以了", and what a newer utterance has overtaken. Only who
 * talks over the teacher may as well nod, or want her to be quiet.
 */
export const listening = (answers: SpokenAnswers): VoiceSurfaceOptions => ({
  examines: true,
  onHearing: (_way, since) => {
    const take = answers.take(since)
    return ({ text, meaning, over, error }) => {
      if (over && meaning !== 'question' && !error) return
      if (text) take(text)
      else answers.missed(error)
    }
  },
  onNotice: answers.notice,
  confirmTakeover: askTakeover,
})

/** A voice surface on which a teacher asks and the pupil answers. */
export function useVoiceQuiz(key: string) {
  const [answers] = useState(() => new SpokenAnswers())
  const voice = useVoiceSurface(key, listening(answers))
  const { surface } = voice
  useLayoutEffect(() => answers.attach(surface), [answers, surface])
  return { ...voice, answers, ...useStore(answers.state) }
}

export type VoiceQuiz = ReturnType<typeof useVoiceQuiz>
