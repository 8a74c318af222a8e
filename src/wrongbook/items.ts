/** The wrong-item book as this window knows it: every question that went wrong, and what the pupil does with it. */
import { useMemo } from 'react'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem, WrongMastery } from '../../common/records/study'
import { clipped } from '../../common/text/cut'
import { wrongItemsOf } from '../../common/assignment/wrongItemsOf'
import { wrongReflectionPrompt } from '../assignment/tutorQuestions'
import { bridge } from '../bridge'
import { recordList } from '../window/recordList'
import { requestErrorText } from '../window/requestError'
import { markParentSummaryDirty } from '../window/summaryDirty'

const book = recordList('wrong', '错题', () => bridge.listWrongItems())

/** Newest first. */
export const useWrongBook = book.useList
export const refreshWrongItems = book.refresh

/** Those of one assignment, in the order of the paper. */
export function useWrongItems({ id, wrongItemIds }: Assignment): WrongItem[] {
  const all = useWrongBook(({ items }) => items)
  return useMemo(() => {
    const place = new Map(wrongItemIds.map((itemId, at) => [itemId, at]))
    const own = wrongItemsOf({ id, wrongItemIds }, all)
    return own.sort((a, b) => (place.get(a.id) ?? 0) - (place.get(b.id) ?? 0))
  }, [id, wrongItemIds, all])
}

/** Where a question was first found. A new marking gives its id to another one, but this moves on with it. */
const originOf = ({ first, ...item }: WrongItem): string => {
  const { id, createdAt } = first ?? item
  return `${id} ${createdAt}`
}

/** The question as the book holds it by now. */
export function currentItem(item: WrongItem): WrongItem | undefined {
  return useWrongBook.getState().items.find((one) => originOf(one) === originOf(item))
}

const change = (id: string, changed: Partial<WrongItem>): void =>
  book.change((items) => items.map((item) => (item.id === id ? { ...item, ...changed } : item)))

/** Shows the new state at once; answers why it could not be stored, if so. */
export async function setWrongState(
  { id, state: before, assignmentId }: WrongItem,
  state: WrongItem['state'],
): Promise<string> {
  change(id, { state })
  try {
    await bridge.setWrongItemState(id, state)
    // It earns a star.
    markParentSummaryDirty(assignmentId)
    return ''
  } catch (error) {
    change(id, { state: before })
    return requestErrorText(error)
  }
}

/** The pages of "学透这道题", as its window has just stored them. */
export const showMastery = (id: string, mastery: WrongMastery | undefined): void => change(id, { mastery })

/** The pupil's own words stay on the screen even when they could not be stored; answers why, if so. */
export async function setWrongSummary(id: string, selfSummary: string): Promise<string> {
  change(id, { selfSummary })
  try {
    await bridge.setWrongItemSummary(id, selfSummary)
    return ''
  } catch (error) {
    return `总结没存下来：${requestErrorText(error)}`
  }
}

/** What the tutor is asked about a summary, and the words that name the question in the talk. */
export function summaryQuestion(
  { question: label, subject }: Pick<WrongItem, 'question' | 'subject'>,
  title: string,
  stem: string,
  summary: string,
): { text: string; focus: string } {
  return {
    text: wrongReflectionPrompt({ subject, title, label, question: stem, summary }),
    focus: label || clipped(stem, 12) || '这道题',
  }
}
