/** One week of one subject, or of all, as the room shows it. */
import { useMemo } from 'react'
import {
  buildMergeInput,
  mergedEntryId,
  pickMergeSources,
  sourceIdsOf,
} from '../../common/knowledge/knowledgeCore'
import type { KbEntry, KbMergeOptions } from '../../common/records/study'
import { addDays, dayInRange, dayStr } from '../../common/time/days'
import { kbSubjectKey } from './entries'
import { useKnowledge } from './knowledgeBase'
import { dayResolver, weeklyMapMarkdown } from './weeklyMap'
import { KB_MAX_WEEKS, kbWeekBuckets, pickKbWeek, weekRangeLabel } from './weeks'

/** An empty subject stands for all of them. */
export function useWeek(subject: string, selected: string) {
  // The days of the week are built from `entries`, while the merge further down reads `stored`;
  // each memo depends on the one list it uses.
  const entries = useKnowledge((state) => state.entries)
  const stored = useKnowledge((state) => state.stored)
  const week = useMemo(() => {
    const ofSubject = entries.filter(
      (entry) => entry.scope === 'day' && (!subject || kbSubjectKey(entry) === subject),
    )
    // A missing period becomes an empty string, which the truthiness test in the filter below
    // drops before any dates are compared.
    const periodOf = ({ period }: { period?: string }) => period ?? ''
    const weeks = kbWeekBuckets(ofSubject.map(periodOf), KB_MAX_WEEKS, dayStr(), selected)
    // `selected` has to be a Monday to be found: 2026-03-04 adds the bucket of 2026-03-02 but
    // equals no `from`, so the newest week with a count is taken instead.
    const from = pickKbWeek(weeks, selected)
    const to = addDays(from, 6)
    const days = ofSubject
      .filter((entry) => periodOf(entry) && dayInRange(periodOf(entry), from, to))
      .sort((a, b) => (periodOf(a) < periodOf(b) ? -1 : periodOf(a) > periodOf(b) ? 1 : 0))
      .map(({ id, period, title, subject, sourceIds, knowledgeMap }) => ({
        id: sourceIds?.[0] ?? id,
        date: period,
        title: title?.trim() || subject || '',
        map: knowledgeMap ?? '',
      }))
    return {
      weeks,
      from,
      to,
      title: `${subject || '全部学科'} ${weekRangeLabel(from, to)}`,
      map: weeklyMapMarkdown(days, { subject, from, to }),
      resolve: dayResolver(days),
    }
  }, [entries, subject, selected])

  // Taken out as strings, so that a new `week` object with the same dates doesn't by itself
  // compute the merge again.
  const { from, to } = week
  const merge = useMemo(() => {
    const options: KbMergeOptions = { subject, from, to, scope: 'week' }
    const id = mergedEntryId(options)
    const merged = stored.find((entry) => entry.id === id)
    const { used, dropped } = buildMergeInput(pickMergeSources(stored, options))
    // Counts homework sources, not entries. Without a merged entry each source counts as not
    // merged, which is why `missing` is guarded below and `left` is not.
    const notMerged = (entries: KbEntry[]) =>
      sourceIdsOf(entries).filter((source) => !merged?.sourceIds.includes(source)).length
    return {
      id,
      options,
      sources: used.length,
      map: merged?.knowledgeMap,
      /** New ones, which another merge would take in. */
      missing: merged ? notMerged(used) : 0,
      /** Those that don't fit into one map. */
      left: notMerged(dropped),
    }
  }, [stored, subject, from, to])
  return { ...week, merge }
}

/**
 * Derived from the hook, so a field added to its result reaches the users of `Week` without a
 * second declaration.
 */
export type Week = ReturnType<typeof useWeek>
