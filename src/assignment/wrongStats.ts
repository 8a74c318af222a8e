/** What the wrong-item book can say in figures about a list of items. */
import type { WrongItem } from '../../common/records/study'
import { addDays, dateOf, isDayStr, mondayOf } from '../../common/time/days'

export const UNCLASSIFIED_SUBJECT = '未分类'
export const DELETED_ASSIGNMENT_LABEL = '（已删除的作业）'
/** The row that sums the subjects past the limit. */
const REST = '其他'

/**
 * Fewer items than this show no trend, however they are spread.
 */
export const MIN_TREND_ITEMS = 6
const MAX_WRONG_WEEKS = 12
const DAY_MS = 86_400_000

/**
 * In a group, `total` is `open` plus `mastered`, since `count` raises both sides together.
 */
interface Counts {
  open: number
  mastered: number
  total: number
}

/** `total` holds the ignored items too. */
export interface WrongTally extends Counts {
  ignored: number
  /** The share of the mastered ones, from 0 to 1. */
  ratio: number
}

/**
 * Unless `rest` is set, `subject` is a group's own key. The flag tells the summed row from a real
 * subject that happens to be called 其他.
 */
export interface SubjectStat extends Counts {
  subject: string
  /** Sums several subjects. */
  rest?: boolean
}

/**
 * `from` and `to` are both inclusive days, and `from` is a Monday.
 */
export interface WeekBucket extends Counts {
  from: string
  to: string
  label: string
}

export interface AssignmentStat extends Counts {
  assignmentId: string
  title: string
}

type Item = Pick<WrongItem, 'state' | 'subject' | 'date' | 'assignmentId'>

/**
 * Built once, as a collator is costly to make for each comparison in a sort.
 */
const pinyin = new Intl.Collator('zh-Hans-CN-u-co-pinyin')
export const byPinyin = (a: string, b: string): number => pinyin.compare(a, b)

/**
 * A missing or blank subject shares one group with items already marked as unclassified.
 */
export const subjectOf = ({ subject }: Pick<WrongItem, 'subject'>): string =>
  subject?.trim() || UNCLASSIFIED_SUBJECT

export function wrongCounts(items: readonly Pick<WrongItem, 'state'>[]): WrongTally {
  const total = items.length
  const ignored = items.filter(({ state }) => state === 'ignored').length
  const mastered = items.filter(({ state }) => state === 'mastered').length
  // Open is what remains after the other two, so an unknown state still counts and the three parts
  // add up to `total`. An empty list gives 0 rather than NaN.
  return { total, open: total - ignored - mastered, mastered, ignored, ratio: total ? mastered / total : 0 }
}

/**
 * A new object for each call, because `count` changes it in place.
 */
const none = (): Counts => ({ open: 0, mastered: 0, total: 0 })

function count(counts: Counts, { state }: Item): void {
  counts.total++
  // Ignored items must be filtered out before this, or they would pass as open.
  counts[state === 'mastered' ? 'mastered' : 'open']++
}

/** Ignored items count in none of the groups. */
function grouped<T extends Item>(items: readonly T[], keyOf: (item: T) => string): [string, Counts][] {
  const groups = new Map<string, Counts>()
  for (const item of items) {
    // Skipped before the key is made, so a group with nothing but ignored items doesn't appear at
    // all.
    if (item.state === 'ignored') continue
    const key = keyOf(item)
    const counts = groups.get(key) ?? none()
    groups.set(key, counts)
    count(counts, item)
  }
  return [...groups]
}

export function wrongBySubject(items: readonly Item[], limit = 6): SubjectStat[] {
  const rows = grouped(items, subjectOf)
    .map(([subject, counts]): SubjectStat => ({ subject, ...counts }))
    .sort((a, b) => b.open - a.open || b.total - a.total || byPinyin(a.subject, b.subject))
  // Past the limit the result has one row more than `limit`: seven subjects at a limit of 6 give
  // six rows and the rest.
  if (rows.length <= limit) return rows
  const rest: SubjectStat = { subject: REST, ...none(), rest: true }
  for (const { open, mastered, total } of rows.slice(limit)) {
    rest.open += open
    rest.mastered += mastered
    rest.total += total
  }
  return [...rows.slice(0, limit), rest]
}

export function wrongByAssignment(
  items: readonly Item[],
  titles: ReadonlyMap<string, string>,
  limit = 5,
): AssignmentStat[] {
  // As 0 or 1 this is the first sort key, which puts deleted homework behind all others before the
  // cut to `limit`.
  const isGone = ({ title }: AssignmentStat) => Number(title === DELETED_ASSIGNMENT_LABEL)
  return grouped(items, ({ assignmentId }) => assignmentId)
    .map(([assignmentId, counts]): AssignmentStat => {
      return { assignmentId, title: titles.get(assignmentId) || DELETED_ASSIGNMENT_LABEL, ...counts }
    })
    .sort(
      (a, b) => isGone(a) - isGone(b) || b.total - a.total || b.open - a.open || byPinyin(a.title, b.title),
    )
    .slice(0, limit)
}

/** Rounded, so that the hour of a changed clock makes no day. */
export const daysBetween = (from: string, to: string): number =>
  Math.round((dateOf(to).getTime() - dateOf(from).getTime()) / DAY_MS)

/** 3/7 */
export function monthDayText(day: string): string {
  // Going through numbers drops the leading zeros.
  const [, month, date] = day.split('-').map(Number)
  return `${month}/${date}`
}

/** One bucket for each week from the first mistake until today; for a long time, each holds several weeks. */
export function wrongByWeek(items: readonly Item[], today: string, limit = MAX_WRONG_WEEKS): WeekBucket[] {
  const kept = items.filter(({ date, state }) => isDayStr(date) && state !== 'ignored')
  // Days in the form of 2026-01-05 sort by date even as plain text, which the comparisons below
  // rely on too.
  const days = kept.map(({ date }) => date).sort()
  if (!days[0]) return []
  const first = mondayOf(days[0])
  const thisWeek = isDayStr(today) ? mondayOf(today) : first
  // With a clock that runs behind, today may lie before the first mistake; the range then shrinks
  // to that first week instead of to nothing.
  const last = thisWeek < first ? first : thisWeek
  const weeks = Math.floor(daysBetween(first, last) / 7) + 1
  // Rounding up keeps the number of buckets within `limit`: 25 weeks at 12 make three weeks each,
  // so nine buckets.
  const width = 7 * (weeks <= limit ? 1 : Math.ceil(weeks / limit))
  const buckets: WeekBucket[] = []
  for (let from = first; from <= last; from = addDays(from, width)) {
    const to = addDays(from, width - 1)
    const label = width === 7 ? monthDayText(from) : `${monthDayText(from)}–${monthDayText(to)}`
    buckets.push({ from, to, label, ...none() })
  }
  for (const item of kept) {
    const at = Math.floor(daysBetween(first, item.date) / width)
    // An item dated after today's week would point past the end, so it goes into the last bucket.
    // There is at least one, as the loop above starts at `first`, which is never after `last`.
    count(buckets[Math.min(at, buckets.length - 1)]!, item)
  }
  return buckets
}

/**
 * Ignored items count towards the minimum here, but the buckets of `wrongByWeek` leave them out.
 */
export const hasWrongTrend = (items: readonly Item[], buckets: readonly WeekBucket[]): boolean =>
  items.length >= MIN_TREND_ITEMS && buckets.filter(({ total }) => total > 0).length >= 2
