/** Which questions lie in the bag, and in the list beside it. */
import { searchable } from '../../common/text/searchable'
import type { AskBagItem } from '../../common/records/study'
import { dayInRange } from '../../common/time/days'
import { byPinyin, UNCLASSIFIED_SUBJECT } from '../assignment/wrongStats'
import { dayOf, timeOf } from '../review/operations'
import { OPEN_BUBBLE_MAX } from './bubbles'

export const DONE_BRICK_MAX = 50

export const ASKBAG_STATE_LABELS = { open: '未掌握', mastered: '已掌握' } as const

/** Chosen like a subject, for the questions without one; no subject is a blank. */
export const NO_SUBJECT = ' '
const subjectOf = ({ subject }: AskBagItem): string => subject || NO_SUBJECT
export const subjectLabel = (subject: string): string =>
  subject === NO_SUBJECT ? UNCLASSIFIED_SUBJECT : subject

/** Whether a question belongs to what is chosen; an empty choice is the whole bag. */
export const isOfSubject = (item: AskBagItem, chosen: string): boolean =>
  !chosen || subjectOf(item) === chosen

export interface BagContent {
  /** What is drawn, newest first. */
  open: AskBagItem[]
  done: AskBagItem[]
  /** How many more there are. */
  openHidden: number
  doneHidden: number
}

/** The questions of one subject, or of all with an empty one. */
export function splitBagItems(items: readonly AskBagItem[], subject: string): BagContent {
  const own = items.filter((item) => isOfSubject(item, subject))
  const newest = (list: AskBagItem[], at: (item: AskBagItem) => number) => list.sort((a, b) => at(b) - at(a))
  const open = newest(
    own.filter(({ state }) => state !== 'mastered'),
    ({ createdAt }) => createdAt || 0,
  )
  const done = newest(
    own.filter(({ state }) => state === 'mastered'),
    ({ masteredAt, createdAt }) => masteredAt || createdAt || 0,
  )
  return {
    open: open.slice(0, OPEN_BUBBLE_MAX),
    done: done.slice(0, DONE_BRICK_MAX),
    openHidden: Math.max(0, open.length - OPEN_BUBBLE_MAX),
    doneHidden: Math.max(0, done.length - DONE_BRICK_MAX),
  }
}

/** The subjects of the bag with their number of questions; those without a subject come first. */
export function bagSubjectCounts(items: readonly AskBagItem[]): { subject: string; count: number }[] {
  const counts = new Map<string, number>()
  for (const item of items) counts.set(subjectOf(item), (counts.get(subjectOf(item)) ?? 0) + 1)
  const first = (subject: string) => Number(subject !== NO_SUBJECT)
  return [...counts]
    .map(([subject, count]) => ({ subject, count }))
    .sort((a, b) => first(a.subject) - first(b.subject) || byPinyin(a.subject, b.subject))
}

export const namedSubjects = (counts: readonly { subject: string }[]): string[] =>
  counts.map(({ subject }) => subject).filter((subject) => subject !== NO_SUBJECT)

/** A full bag bulges a little. */
export function bagSwell(open: number, done: number): { sx: number; sy: number } {
  const full = Math.min(1, (open + done * 0.35) / 24)
  return { sx: 1 + full * 0.03, sy: 1 + full * 0.02 }
}

export const NO_FILTER = { query: '', subject: '', from: '', to: '' }

/** A subject without a question any more counts as none chosen. */
export const withKnownSubject = (
  filter: typeof NO_FILTER,
  subjects: readonly { subject: string }[],
): typeof NO_FILTER =>
  subjects.some(({ subject }) => subject === filter.subject) ? filter : { ...filter, subject: '' }

/** The questions that a filter lets through, newest first. */
export function filterBagItems(items: readonly AskBagItem[], filter: typeof NO_FILTER): AskBagItem[] {
  const { subject, from, to } = filter
  const query = searchable(filter.query.trim())
  return items
    .map((item) => ({ ...item, text: item.text.trim() }))
    .filter(
      (item) =>
        searchable(item.text).includes(query) &&
        item.text &&
        (!subject || item.subject === subject) &&
        dayInRange(dayOf(timeOf(item.createdAt)), from, to),
    )
    .sort((a, b) => (b.createdAt || 0) - (a.createdAt || 0) || (a.id < b.id ? 1 : -1))
}
