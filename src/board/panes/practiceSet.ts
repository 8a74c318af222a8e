/*
 * Ties three kinds of exercise to their tabs and picks, from the storage forms a board may use,
 * the one set to show.
 */
import type { AssignmentBoard } from '../../../common/records/assignment'
import { splitPracticeSections, type PracticeSections } from '../../rich/practice/document'

export const PRACTICE_TABS = [
  { key: 'flash', label: '闪卡速记', block: 'practiceMapFlash' },
  { key: 'cloze', label: '遮罩回忆', block: 'practiceMapCloze' },
  { key: 'quiz', label: '自测练习', block: 'practiceMapQuiz' },
] as const

export type SectionKey = keyof PracticeSections

/**
 * Whitespace counts as nothing written, and one filled section is enough.
 */
const anyText = ({ flash, cloze, quiz }: PracticeSections) => !!(flash.trim() || cloze.trim() || quiz.trim())

/** The exercises in the newest form that the board has; none when nothing was written. */
export function knowledgePracticeSet(board: AssignmentBoard | undefined): PracticeSections | undefined {
  const {
    practiceMapFlash = '',
    practiceMapCloze = '',
    practiceMapQuiz = '',
    practiceMap,
    practiceFlash = '',
    practiceCloze = '',
    practiceQuiz = '',
  } = board ?? {}
  // The order is the priority, and sets are not mixed: with practiceMapQuiz filled, an empty
  // practiceMapFlash stays empty even when practiceFlash has text.
  const sets = [
    { flash: practiceMapFlash, cloze: practiceMapCloze, quiz: practiceMapQuiz },
    splitPracticeSections(practiceMap),
    { flash: practiceFlash, cloze: practiceCloze, quiz: practiceQuiz },
  ]
  return sets.find(anyText)
}
