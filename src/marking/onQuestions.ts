import { stillThere } from '../../common/assignment/markedQuestions'
import type { HomeworkMark } from '../../common/records/assignment'

/** What belongs to questions of one marking, by their numbers there. */
export interface OnQuestions<T> {
  mark?: HomeworkMark
  by: ReadonlyMap<number, T>
}

/** The name under which a board keeps the one that the pupil pressed last. */
export const OPEN_QUESTION = 'marked-question'

export const NONE: OnQuestions<never> = { by: new Map<number, never>() }

/** The same by the numbers of the marking that is shown: each one counts anew. */
export function onQuestions<T>(
  { mark: of, by }: OnQuestions<T>,
  mark?: HomeworkMark,
): ReadonlyMap<number, T> {
  if (!of || !mark || of.at === mark.at) return by
  const left = stillThere(of, mark, ({ no }) => by.has(no))
  return new Map([...left].map(([no, before]) => [no, by.get(before.no)!]))
}
