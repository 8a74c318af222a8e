/** The `practice` record of a recitation assignment: its text, its practice runs and how the pupil likes to learn it. */
import type { Assignment, RecitePractice } from '../../common/records/assignment'
import { companionRecords } from './records'

/** Builds on what was written last, so that a script and a log in quick succession both stay. */
export function writePractice(
  given: Assignment,
  change: (before: RecitePractice) => Partial<RecitePractice>,
): void {
  const before: RecitePractice = { ...companionRecords.of(given).practice, kind: 'recite' }
  companionRecords.write(given.id, { practice: { ...before, ...change(before) } })
}
