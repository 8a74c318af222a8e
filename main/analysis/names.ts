import { subjectCalled, subjectMeant } from '../../common/assignment/subjects'
import { codeInWords } from '../../common/assignment/typeWords'
import { LEGACY_LABEL_TO_CODE, TYPE_CODES, type TypeCode } from '../../common/assignment/types'
import type { JobKind } from '../../common/records/job'
import { simplified } from '../../common/text/simplified'

export const UNKNOWN_SUBJECT = '未识别'

/** A pupil copies or recites from any kind of text, so what he does comes before what he has. */
const TYPE_WORDS: readonly (readonly [TypeCode, RegExp])[] = [
  ['recite', /背诵|默写|背书|\b(?:recit|memori)/],
  ['copy', /抄写|抄书|练字|字帖|生[字词]|\b(?:copy|handwriting)/],
  ['essay', /作文|写作|日记|周记|习作|\b(?:essay|composition|writing)/],
  ['preview', /预习|\bpreview/],
  [
    'paper',
    /试卷|卷子|试题|习题|练习|口算|测试|测验|考试|单元卷|\b(?:paper|exam|test|quiz|exercise|worksheet)/,
  ],
  ['paper', /阅读(?:理解|题)|完形|听力/],
  ['reading', /阅读|朗读|听读|跟读|\breading/],
]

/** The type that a model wrote as its code or in Chinese, or "other". */
export function normalizeAssignmentType(value: unknown): TypeCode {
  const name = simplified(plainText(value)).toLowerCase()
  return (
    TYPE_CODES.find((type) => type === name) ??
    LEGACY_LABEL_TO_CODE.get(name) ??
    TYPE_WORDS.find(([, words]) => words.test(name))?.[0] ??
    codeInWords(name) ??
    'other'
  )
}

const NO_SUBJECT =
  /^(?:无|没有|暂无|(?:科目|学科)?(?:不明|未知)|看不清楚?|不详|不确定|不清楚|(?:无法|不能|未|没)(?:识别|判断|确定)(?:科目|学科)?|n\/?a|null|none|unknown)$/i

export function normalizeSubject(value: unknown): string {
  const given = plainText(value)
  // Beside its subject a model may write the kind of homework: 数学/口算.
  const known = new Set(given.split('/').map(subjectMeant).filter(subjectCalled))
  const name = known.size === 1 ? [...known][0]! : subjectMeant(given)
  return !name || NO_SUBJECT.test(name) ? UNKNOWN_SUBJECT : name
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
