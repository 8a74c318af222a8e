/** How the knowledge maps of single days become one map of a week, month or year: all of it but the model's part. */
import { findOutline } from './outline'
import type { KbEntry, KbMergeOptions, KbScope } from '../records/study'

/** The most characters of maps that go into one merge; a service would cut a longer input without a word. */
export const MERGE_INPUT_BUDGET = 10_000

export interface MergeInput {
  text: string
  used: KbEntry[]
  dropped: KbEntry[]
}

type MergeRange = Required<Pick<KbMergeOptions, 'subject' | 'from' | 'to'>>

const mapOf = ({ knowledgeMap }: KbEntry) => (knowledgeMap ?? '').trim()

/** The day entries of a subject, or of all, that have a map and lie in the range, oldest first. */
export function pickMergeSources(entries: readonly KbEntry[], range: Partial<MergeRange>): KbEntry[] {
  const { subject = '', from = '', to = '' } = range
  const wanted = subject.trim()
  return entries
    .filter((entry) => entry?.scope === 'day' && mapOf(entry))
    .filter((entry) => !wanted || entry.subject === wanted)
    .filter(({ period = '' }) => (!from || period >= from) && (!to || period <= to))
    .sort(byPeriod)
}

const byPeriod = ({ period: a = '' }: KbEntry, { period: b = '' }: KbEntry) => (a < b ? -1 : a > b ? 1 : 0)

export const blockOf = (entry: KbEntry): string =>
  `【${[entry.period, entry.subject, entry.title].map((part) => part ?? '').join(' · ')}】\n${mapOf(entry)}`

/** As many maps as the budget allows, the newest first; one is always taken. */
export function buildMergeInput(entries: readonly KbEntry[], budget = MERGE_INPUT_BUDGET): MergeInput {
  const used: KbEntry[] = []
  const dropped: KbEntry[] = []
  let length = 0
  for (const entry of entries.filter(mapOf).sort(byPeriod).reverse()) {
    const more = blockOf(entry).length
    if (used.length && length + more > budget) {
      dropped.push(entry)
      continue
    }
    used.unshift(entry)
    length += more
  }
  return { text: used.map(blockOf).join('\n\n'), used, dropped }
}

const HEADING = /^[^\S\n]{0,99}#{1,6}\s+\S/gm
/** Points that hang on others. */
const INNER_ITEM = /^(?:[^\S\n]{2,99}|\t)(?:[-*+]|\d+[.)])\s+\S/m

/** The outline in a model's reply, or null when there is no map in it; a title alone is none. */
export function parseMergeOutput(reply: string): string | null {
  const { text } = findOutline(reply)
  return (text.match(HEADING) ?? []).length >= 2 || INNER_ITEM.test(text) ? text : null
}

const SCOPES: readonly unknown[] = ['week', 'month', 'year'] satisfies KbScope[]

/** What a merge was asked for, with every part in its place. */
export function readMergeOptions(options: KbMergeOptions | undefined) {
  const text = (value: unknown) => (typeof value === 'string' ? value.trim() : '')
  return {
    subject: text(options?.subject),
    from: text(options?.from),
    to: text(options?.to),
    title: text(options?.title),
    scope: (SCOPES.includes(options?.scope) ? options?.scope : 'week') as KbScope,
  }
}

/** The same range has one merged map: merging it again replaces the one before. */
export function mergedEntryId(options: KbMergeOptions): string {
  const { subject, from, to, scope } = readMergeOptions(options)
  return `kb-merge-${scope}-${subject || 'all'}-${from || 'x'}-${to || 'y'}`
}

export const sourceIdsOf = (used: readonly KbEntry[]): string[] =>
  used.map(({ sourceIds, id }) => sourceIds?.[0] ?? id)

export function mergedEntry(
  options: KbMergeOptions,
  used: readonly KbEntry[],
  knowledgeMap: string,
  createdAt: number,
): KbEntry {
  const { subject, from, to, scope, title } = readMergeOptions(options)
  return {
    id: mergedEntryId(options),
    subject: subject || '全部',
    scope,
    period: from && to && from !== to ? `${from} ~ ${to}` : from || to,
    title: title || `${subject || '全部学科'}总图谱`,
    sourceIds: sourceIdsOf(used),
    knowledgeMap,
    lessonPlan: '',
    createdAt,
  }
}
