import type { AssignmentHead } from '../../common/records/assignment'

/** The days of which homework came, went or changed; for homework that was moved, both. */
export function changedDays(before: readonly AssignmentHead[], now: readonly AssignmentHead[]): string[] {
  const known = new Map(before.map((head) => [head.id, head]))
  const days = new Set<string>()
  for (const { id, date, updatedAt } of now) {
    const was = known.get(id)
    known.delete(id)
    if (was?.date === date && was.updatedAt === updatedAt) continue
    days.add(date)
    if (was) days.add(was.date)
  }
  for (const { date } of known.values()) days.add(date)
  return [...days]
}
