/** How the operation log is told to the pupil: its words, and the rows of its table. */
import { TUTOR_MINUTES } from '../../common/assignment/tutorMinutes'
import type { OpEntry, OpResult, OpTrigger } from '../../common/records/ledger'
import { dayInRange, dayStr } from '../../common/time/days'
import { titlesOf, type Titled } from '../assignment/display'
import { DELETED_ASSIGNMENT_LABEL } from '../assignment/wrongStats'

type OpAction = readonly [key: string, label: string, group: string]

const OP_ACTIONS: readonly OpAction[] = [
  ['assign.create', '作业登记', '作业'],
  ['assign.done', '作业上交', '作业'],
  ['assign.quiz', '作业完成 · 小测验', '作业'],
  ['assign.summary', '作业完成 · 语音小总结', '作业'],
  ['analyze.all', '作业分析（整体）', '作业'],
  ['answer.recognize', '作答内容 · 识别原文', '作业'],
  ['map.brief', '知识大纲 · 思维导图', '知识大纲'],
  ['map.detailed', '知识大纲 · 思维导图（详尽版）', '知识大纲'],
  ['map.fast', `知识大纲 · ${TUTOR_MINUTES.fast} 分钟快讲`, '知识大纲'],
  ['map.deep', `知识大纲 · ${TUTOR_MINUTES.deep} 分钟详讲`, '知识大纲'],
  ['preview.brief', '知识大纲 · 知识清单', '知识大纲'],
  ['preview.detailed', '知识大纲 · 知识清单（详尽版）', '知识大纲'],
  ['preview.fast', `知识大纲 · ${TUTOR_MINUTES.fast} 分钟快讲`, '知识大纲'],
  ['preview.deep', `知识大纲 · ${TUTOR_MINUTES.deep} 分钟详讲`, '知识大纲'],
  ['lecture.report', '作后检查 · 检查结果', '作后检查'],
  ['lecture.wrong', '作后检查 · 错点快讲', '作后检查'],
  ['lecture.deep', '作后检查 · 全篇详讲', '作后检查'],
  ['hw.mark', '卷面批改 · 快批', '卷面批改'],
  ['hw.review', '卷面批改 · 深度复核', '卷面批改'],
  ['wrong.master', '错题库 · 学透这道题', '错题库'],
  ['nav.menu', '切换菜单', '导航'],
  ['nav.tab', '切换页签', '导航'],
]

/** Written by every analysis, but no kinds of their own. */
const PRACTICE_ACTIONS: readonly OpAction[] = [
  ['practice.mapFlash', '边学边练 · 大纲闪卡', '知识大纲'],
  ['practice.mapCloze', '边学边练 · 大纲填空', '知识大纲'],
  ['practice.mapQuiz', '边学边练 · 大纲小测', '知识大纲'],
  ['practice.previewFlash', '边学边练 · 清单闪卡', '知识大纲'],
  ['practice.previewCloze', '边学边练 · 清单填空', '知识大纲'],
  ['practice.previewQuiz', '边学边练 · 清单小测', '知识大纲'],
]

/** Older entries are never rewritten. */
const ACTION_ALIAS: Readonly<Record<string, string>> = { 'lecture.fast': 'lecture.wrong' }

const WORDS = new Map([...OP_ACTIONS, ...PRACTICE_ACTIONS].map((action) => [action[0], action]))

const actionOf = (key: string) => WORDS.get(ACTION_ALIAS[key] ?? key)

export const opActionLabel = (key: string): string => actionOf(key)?.[1] ?? (key || '未知动作')
export const opActionGroup = (key: string): string => actionOf(key)?.[2] ?? '其它'

const TRIGGER_LABELS: Readonly<Record<OpTrigger, string>> = {
  auto: '自动',
  manual: '手动',
  regen: '重新生成',
  unknown: '早期记录',
}
const RESULT_LABELS: Readonly<Record<OpResult, string>> = { ok: '成功', partial: '缺块', fail: '失败' }

/** What comes before homework is done may be skipped, and a recitation is heard without passing or failing. */
function resultLabel(result: OpResult, action: string, detail = ''): string {
  if (result !== 'partial' || !/^assign\./.test(action)) return RESULT_LABELS[result] ?? RESULT_LABELS.ok
  return detail.includes('跳过') ? '跳过' : '未判定'
}

export interface OpRow {
  id: string
  at: number
  /** YYYY-MM-DD, or empty without a time. */
  date: string
  assignmentId?: string
  assignmentTitle: string
  /** It was about an assignment of which nothing is left, not even its title. */
  gone: boolean
  subject: string
  action: string
  actionLabel: string
  trigger: OpTrigger
  triggerLabel: string
  result: OpResult
  resultLabel: string
  detail?: string
}

interface OpFilter {
  action?: string
  assignId?: string
  from?: string
  to?: string
}

export const timeOf = (at: unknown): number => (typeof at === 'number' && at > 0 && at < Infinity ? at : 0)
export const dayOf = (at: number): string => (at ? dayStr(at) : '')

export function filterOpEvents(
  entries: readonly OpEntry[],
  assignments: readonly Titled[],
  { action = '', assignId = '', from = '', to = '' }: OpFilter = {},
): OpRow[] {
  const titles = titlesOf(assignments)
  const rows = entries.flatMap((entry): OpRow[] => {
    if ((action && entry.action !== action) || (assignId && entry.assignmentId !== assignId)) return []
    const at = timeOf(entry.at)
    const date = dayOf(at)
    if (!dayInRange(date, from, to)) return []
    const { id, assignmentId, subject = '', trigger = 'auto', result = 'ok', detail } = entry
    const title = entry.assignmentTitle || titles.get(assignmentId ?? '') || ''
    return [
      {
        id,
        at,
        date,
        ...(assignmentId && { assignmentId }),
        assignmentTitle: title || (assignmentId ? DELETED_ASSIGNMENT_LABEL : '—'),
        gone: !!assignmentId && !title,
        subject,
        action: entry.action,
        actionLabel: opActionLabel(entry.action),
        trigger,
        triggerLabel: TRIGGER_LABELS[trigger] ?? TRIGGER_LABELS.auto,
        result: result in RESULT_LABELS ? result : 'ok',
        resultLabel: resultLabel(result, entry.action, detail),
        ...(detail && { detail }),
      },
    ]
  })
  return rows.sort((a, b) => b.at - a.at || a.actionLabel.localeCompare(b.actionLabel, 'zh'))
}

interface Counted {
  key: string
  label: string
  count: number
}

/** How often each key occurs, the most frequent first. */
export function countBy<T>(rows: readonly T[], read: (row: T) => [key: string, label: string]): Counted[] {
  const counts = new Map<string, Counted>()
  for (const row of rows) {
    const [key, label] = read(row)
    const counted = counts.get(key) ?? { key, label, count: 0 }
    counts.set(key, { ...counted, count: counted.count + 1 })
  }
  return [...counts.values()].sort((a, b) => b.count - a.count || a.label.localeCompare(b.label, 'zh'))
}
