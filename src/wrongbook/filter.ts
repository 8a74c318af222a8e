/** Which wrong items the book shows. */
import { searchable } from '../../common/text/searchable'
import { withoutUnderlines } from '../../common/text/underlined'
import type { WrongItem, WrongState } from '../../common/records/study'
import { dayInRange } from '../../common/time/days'
import { subjectOf } from '../assignment/wrongStats'

/** An empty member asks for nothing. */
export interface WrongFilter {
  state: WrongState | ''
  subject: string
  assignmentId: string
  /** The first and the last day. */
  from: string
  to: string
  query: string
}

export const WRONG_PAGE_SIZE = 20

const inState = (state: WrongState, wanted: WrongFilter['state']): boolean =>
  !wanted || (wanted === 'open' ? state !== 'mastered' && state !== 'ignored' : state === wanted)

const newestFirst = (a: WrongItem, b: WrongItem): number =>
  a.date === b.date ? (b.createdAt || 0) - (a.createdAt || 0) : a.date < b.date ? 1 : -1

/** The items that pass every part of the filter, newest first. `stemOf` gives the question that the pupil reads. */
export function filterWrongItems(
  items: readonly WrongItem[],
  { state, subject, assignmentId, from, to, query }: WrongFilter,
  stemOf: (item: WrongItem) => string = () => '',
): WrongItem[] {
  const wanted = searchable(query.trim())
  const says = (item: WrongItem) =>
    [
      item.question,
      item.questionText,
      item.knowledgePoint,
      item.reason,
      withoutUnderlines(stemOf(item)),
    ].some((text) => searchable(text ?? '').includes(wanted))
  return items
    .filter(
      (item) =>
        inState(item.state, state) &&
        (!subject || subjectOf(item) === subject) &&
        (!assignmentId || item.assignmentId === assignmentId) &&
        dayInRange(item.date ?? '', from, to) &&
        (!wanted || says(item)),
    )
    .sort(newestFirst)
}
