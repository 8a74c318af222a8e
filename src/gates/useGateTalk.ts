import { useEffect, useMemo } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { GateTalk, type Turns } from './GateTalk'
import { useVoiceQuiz } from '../voice/useVoiceQuiz'

/** The talk of a dialog; whatever it does ends with the dialog. */
export function useGateTalk(
  prefix: 'quiz' | 'summary',
  assignment: Assignment,
  kind: string,
  steps: (turns: Turns) => Promise<void>,
) {
  const voice = useVoiceQuiz(`${prefix}:${assignment.id}`)
  const { answers } = voice
  const talk = useMemo(
    () => new GateTalk(assignment, kind, answers, steps),
    [assignment, kind, answers, steps],
  )
  useEffect(() => () => talk.stop(), [talk])
  return { talk, voice }
}
