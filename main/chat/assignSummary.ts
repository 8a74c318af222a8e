import { isTypeCode, type TypeCode } from '../../common/assignment/types'
import type { Assignment, AnalysisStatus } from '../../common/records/assignment'

const ANALYSIS_WORD: Record<AnalysisStatus, string> = {
  pending: '待分析',
  running: '分析中',
  failed: '分析失败',
  done: '已分析',
}

const TODO_WORD: Record<TypeCode, string> = {
  paper: '待做题',
  preview: '待预习',
  copy: '待抄写',
  essay: '待写作',
  reading: '待阅读',
  recite: '待背诵',
  other: '待完成',
}

/** Types that are ticked off by hand; a stray tick on any other must not tell the model that it is done. */
const CHECK_TYPES: readonly string[] = ['recite']

function studyWord({ studyStatus, images, meta, type }: Assignment): string {
  if (studyStatus === 'summarized') return '已总结'
  if (studyStatus === 'doing') return '进行中'
  if (studyStatus === 'submitted') return images?.after?.length ? '已交答案，待批改' : '已提交'
  if (meta?.checked === true && CHECK_TYPES.includes(type)) return '已打勾完成'
  return TODO_WORD[isTypeCode(type) ? type : 'other']
}

export function assignmentSummaryLine(assignment: Assignment): string {
  const subject = (assignment.subject ?? '').trim() || '未知科目'
  const title = (assignment.title ?? '').trim() || '（未命名作业）'
  // Every job leaves its mark there, also one that made no map.
  const analysis = assignment.board?.knowledgeMap?.trim()
    ? '图谱已生成'
    : (ANALYSIS_WORD[assignment.analysisStatus] ?? ANALYSIS_WORD.pending)
  return `- ${subject}｜${title}｜${analysis}，${studyWord(assignment)}`
}

/** What the model is told about the day's homework; empty when there is none. */
export function buildAssignmentSummary(assignments: Assignment[], date?: string): string {
  const listed = assignments.filter((a) => a && (!date || a.date === date))
  if (listed.length === 0) return ''
  listed.sort((a, b) =>
    a.subject === b.subject
      ? (a.createdAt || 0) - (b.createdAt || 0)
      : (a.subject ?? '').localeCompare(b.subject ?? '', 'zh'),
  )
  return [
    '【今天的作业任务】',
    ...listed.map(assignmentSummaryLine),
    '（以上由系统注入，供你了解学生当前的作业进度；学生若未主动提起，不必刻意复述。）',
  ].join('\n')
}
