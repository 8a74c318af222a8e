/** What the knowledge base holds of each day's homework. */
import type { AssignmentMap } from '../../common/records/assignment'
import type { KbEntry } from '../../common/records/study'

export const KB_NO_SUBJECT = '未分科'

/** Entries for homework that has a map but no stored entry; they are for showing only. */
export function dayKbEntries(assignments: readonly AssignmentMap[], entries: readonly KbEntry[]): KbEntry[] {
  const covered = new Set(entries.flatMap(({ id, sourceIds }) => [id, ...(sourceIds ?? [])]))
  return assignments.flatMap(({ id, subject, date, title, createdAt, board }) => {
    const entryId = `kb-${id}`
    if (!id || !board?.knowledgeMap?.trim() || covered.has(entryId) || covered.has(id)) return []
    covered.add(entryId)
    return {
      id: entryId,
      subject: subject ?? '',
      scope: 'day',
      period: date ?? '',
      title: title ?? '',
      sourceIds: [id],
      knowledgeMap: board.knowledgeMap,
      lessonPlan: board.lessonPlan ?? '',
      createdAt: createdAt || 0,
    } satisfies KbEntry
  })
}

const RETIRED = 'knowledgeMapDetailed'

/** The stored entries, with the current map of the homework where they have none. */
export function mergeDayKbEntries(
  entries: readonly KbEntry[],
  assignments: readonly AssignmentMap[],
): KbEntry[] {
  const byId = new Map(assignments.map((assignment) => [assignment.id, assignment]))
  return entries.map((entry) => {
    if (entry.scope !== 'day') return entry
    const ids = [...(entry.sourceIds ?? []), entry.id, entry.id.replace(/^kb-/, '')]
    const assignment = ids.map((id) => byId.get(id)).find(Boolean)
    const own = entry.knowledgeMap?.trim()
    if (!assignment || (own && !(RETIRED in entry))) return entry
    const filled = {
      ...entry,
      knowledgeMap: own ? entry.knowledgeMap : (assignment.board?.knowledgeMap ?? ''),
    }
    Reflect.deleteProperty(filled, RETIRED)
    return filled
  })
}

export const kbViewEntries = (
  assignments: readonly AssignmentMap[],
  entries: readonly KbEntry[],
): KbEntry[] => [...mergeDayKbEntries(entries, assignments), ...dayKbEntries(assignments, entries)]

export const kbSubjectKey = ({ subject }: Pick<KbEntry, 'subject'>): string =>
  subject?.trim() || KB_NO_SUBJECT

/** How many days of homework each subject has, the busiest first and those without a subject last. */
export function kbSubjectCounts(entries: readonly KbEntry[]): { subject: string; count: number }[] {
  const counts = new Map<string, number>()
  for (const entry of entries) {
    if (entry.scope !== 'day') continue
    const key = kbSubjectKey(entry)
    counts.set(key, (counts.get(key) ?? 0) + 1)
  }
  return [...counts]
    .map(([subject, count]) => ({ subject, count }))
    .sort(
      (a, b) =>
        Number(a.subject === KB_NO_SUBJECT) - Number(b.subject === KB_NO_SUBJECT) ||
        b.count - a.count ||
        a.subject.localeCompare(b.subject, 'zh-CN'),
    )
}
