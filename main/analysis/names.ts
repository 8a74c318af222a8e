import { TYPE_CODES, type TypeCode } from '../../common/assignment/types'
import type { JobKind } from '../../common/records/job'

export const UNKNOWN_SUBJECT = '未识别'

/** The type code that a model wrote, or "other". */
export function normalizeAssignmentType(value: unknown): TypeCode {
  const code = plainText(value).toLowerCase()
  return TYPE_CODES.find((type) => type === code) ?? 'other'
}

export function normalizeSubject(value: unknown): string {
  return plainText(value) || UNKNOWN_SUBJECT
}

function plainText(value: unknown): string {
  return String(value ?? '').trim()
}

/** The progress caption of a job, such as "分析·读图 2/4". */
export function progressLabel(kind: JobKind, done: number, total: number, phase: string): string {
  const prefix = kind === 'grade-assignment' ? '批改' : '分析'
  if (phase) return `${prefix}·${phase}`
  return total > 0 ? `${prefix} ${done}/${total}` : `${prefix}中`
}
