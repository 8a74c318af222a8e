/** The rows of the question table: what the pupil asked, where and when. */
import { BUTTONS } from '../../common/names'
import { searchable } from '../../common/text/searchable'
import type { QaEntry } from '../../common/records/conversation'
import { ASK_BAG_TALK } from '../../common/records/study'
import { dayInRange } from '../../common/time/days'
import { ASSIGNMENT_TABS, KNOWLEDGE_VARIANTS } from '../assignment/features'
import { titlesOf, type Titled } from '../assignment/display'
import { countBy, dayOf, timeOf } from './operations'

export interface QaRow {
  id: string
  text: string
  at: number
  /** YYYY-MM-DD, or empty without a time. */
  date: string
  source: string
  sourceKey: string
  assignmentId?: string
  assignmentTitle: string
  withImage?: boolean
}

interface QaFilter {
  query?: string
  sourceKey?: string
  assignId?: string
  from?: string
  to?: string
}

const PLACES = [...ASSIGNMENT_TABS, ...KNOWLEDGE_VARIANTS]

const SOURCES: Readonly<Record<string, string>> = {
  report: '学情分析',
  workbench: '边做边问',
  quiz: '完成测验',
}

function sourceOf({ kind, block = '', assignmentId }: QaEntry): [key: string, label: string] {
  // It is asked about like a page of an assignment, but on none.
  if (kind === 'kb' && assignmentId?.startsWith(ASK_BAG_TALK)) return ['askbag', '疑问袋']
  // The talk beside the board goes along from tab to tab.
  if (kind === 'kb' && block === 'companion') return ['kb:companion', BUTTONS.ask]
  if (kind === 'kb')
    return [`kb:${block}`, PLACES.find(({ key }) => key === block)?.label ?? (block || '看板')]
  const label = SOURCES[kind]
  return label ? [kind, label] : ['chat', '主对话']
}

export const qaSourceLabel = (entry: QaEntry): string => sourceOf(entry)[1]

export function filterQaEntries(
  entries: readonly QaEntry[],
  assignments: readonly Titled[],
  { query = '', sourceKey = '', assignId = '', from = '', to = '' }: QaFilter = {},
): QaRow[] {
  const titles = titlesOf(assignments)
  const wanted = searchable(query.trim())
  const rows = entries.flatMap((entry): QaRow[] => {
    const { id, assignmentId, withImage } = entry
    const text = entry.text?.trim()
    const [key, source] = sourceOf(entry)
    if (!text || (sourceKey && key !== sourceKey) || (assignId && assignmentId !== assignId)) return []
    if (wanted && !searchable(text).includes(wanted)) return []
    const at = timeOf(entry.at)
    const date = dayOf(at)
    if (!dayInRange(date, from, to)) return []
    return [
      {
        id,
        text,
        at,
        date,
        source,
        sourceKey: key,
        ...(assignmentId && { assignmentId }),
        assignmentTitle: titles.get(assignmentId ?? '') ?? '',
        ...(withImage && { withImage }),
      },
    ]
  })
  // Later days and later times are the same order; rows without a time come last.
  return rows.sort((a, b) => b.at - a.at || b.text.localeCompare(a.text, 'zh'))
}

export const qaAssignmentCounts = (rows: readonly QaRow[]) =>
  countBy(
    rows.filter(({ assignmentId, assignmentTitle }) => assignmentId && assignmentTitle),
    ({ assignmentId = '', assignmentTitle }) => [assignmentId, assignmentTitle],
  ).map(({ key, label, count }) => ({ id: key, title: label, count }))
