import { sameQuestions } from '../../common/lecture/sameQuestion'
import type { WrongFilter, WrongItem, WrongMastery, WrongState } from '../../common/records/study'
import { whenFree } from '../base/busy'
import { logLine } from '../base/log'
import { following } from './assignmentRules'
import { patchAssignment } from './assignments'
import { copyOf } from './copy'
import { queue } from './queue'
import { assignments, wrongItems } from './tables'

/** The wrong-item book, newest first. */
export function loadWrongItems(filter?: WrongFilter): WrongItem[] {
  return copyOf(wrongItems.where(filter).sort((a, b) => (b.createdAt || 0) - (a.createdAt || 0)))
}

export type WrongItemState = Pick<WrongItem, 'id' | 'assignmentId' | 'question' | 'state'>

/** What the pupil has done about each item, without all that is written about it. */
export const loadWrongStates = (): WrongItemState[] =>
  wrongItems.rows().map(({ id, assignmentId, question, state }) => ({ id, assignmentId, question, state }))

/**
 * Adds items. A question that the book already holds for the assignment keeps its entry with all that the
 * pupil did to it; only what the report says about it is refreshed.
 */
export function addWrongItems(items: WrongItem[]): Promise<WrongItem[]> {
  return queue(() => {
    wrongItems.replace(withItems(wrongItems.rows(), items))
    return items
  })
}

/**
 * Puts the items of a new report in the place of all that the book holds for the assignment. What the pupil
 * wrote moves on to the same question, in the one write that replaces its old place. A deleted assignment gets
 * nothing.
 */
export function replaceWrongItems(assignmentId: string, items: WrongItem[]): Promise<void> {
  return queue(() => {
    const assignment = assignments.find(assignmentId)
    if (!assignment) return
    const rows = wrongItems.rows()
    const old = rows.filter((row) => row.assignmentId === assignmentId)
    if (old.length + items.length === 0) return
    const known = sameQuestions(old, items)
    const renewed = items.map((item) => {
      // The homework may have been moved while it was marked.
      const now = following(item, assignment)
      const before = known.get(item)
      if (!before) return now
      const { selfSummary, mastery, first = firstOf(before) } = before
      // On the same photo stands the same answer, which he has dealt with; on a new one it went wrong again.
      const isUntouched = !!item.photos?.length && item.photos.at(-1) === before.photos?.at(-1)
      // What he need not go over is the question, whatever he answers.
      const state = isUntouched || before.state === 'ignored' ? before.state : now.state
      return { ...now, state, first, ...(selfSummary && { selfSummary }), ...(mastery && { mastery }) }
    })
    const others = rows.filter((row) => row.assignmentId !== assignmentId)
    wrongItems.replace(withItems(others, renewed))
  })
}

const firstOf = ({ id, question, photos, createdAt }: WrongItem): WrongItem['first'] => ({
  id,
  question,
  createdAt,
  ...(photos && { photos }),
})

function withItems(stored: readonly WrongItem[], items: WrongItem[]): WrongItem[] {
  const rows = [...stored]
  for (const item of items) {
    const index = rows.findIndex(
      (row) =>
        row.assignmentId === item.assignmentId &&
        row.question === item.question &&
        // Where a page could not be read anew, the mistakes that stay may have the numbers of another one.
        (!row.photos || !item.photos || row.photos.join() === item.photos.join()),
    )
    const { asked, reason, knowledgePoint, studentAnswer } = item
    if (index < 0) rows.push(item)
    else rows[index] = { ...rows[index]!, asked, reason, knowledgePoint, studentAnswer }
  }
  return rows
}

export async function setWrongItemState(id: string, state: WrongState): Promise<void> {
  await queue(() => wrongItems.edit(id, (item) => ({ ...item, state })))
}

export async function setWrongItemSummary(id: string, selfSummary: string): Promise<void> {
  await queue(() => wrongItems.edit(id, (item) => ({ ...item, selfSummary })))
}

/** Stores the draft whole, or removes it. */
export async function setWrongItemMastery(id: string, mastery: WrongMastery | null): Promise<void> {
  await queue(() => wrongItems.edit(id, ({ mastery: _, ...item }) => (mastery ? { ...item, mastery } : item)))
}

export async function removeWrongItems(ids: readonly string[]): Promise<void> {
  await queue(() => wrongItems.remove((item) => ids.includes(item.id)))
}

export async function removeWrongItemsByAssignment(assignmentId: string): Promise<void> {
  await queue(() => wrongItems.remove((item) => item.assignmentId === assignmentId))
}

/**
 * Removes items that were right after all; answers how many were asked for. The assignments let go of them
 * first: a failure in between leaves at worst an item that no assignment lists.
 */
export async function removeWrongItemsAndDetach(ids: readonly string[]): Promise<number> {
  const gone = new Set(ids.filter(Boolean))
  if (gone.size === 0) return 0
  const listed = (assignment: { wrongItemIds?: string[] }) => assignment.wrongItemIds ?? []
  const rows = await whenFree(() => assignments.rows())
  const holders = rows.filter((assignment) => listed(assignment).some((id) => gone.has(id)))
  for (const { id } of holders) {
    await patchAssignment(id, (stored) => ({ wrongItemIds: listed(stored).filter((w) => !gone.has(w)) }))
  }
  await removeWrongItems([...gone])
  logLine('wrong', `人工剔除错题 ${gone.size} 条，涉及作业 ${holders.length} 份`)
  return gone.size
}
