import {
  ownSubject,
  subjectCalled,
  subjectMeant,
  UNKNOWN_SUBJECT,
  WORK_OF,
} from '../../common/assignment/subjects'
import { codeInWords } from '../../common/assignment/typeWords'
import { LEGACY_LABEL_TO_CODE, TYPE_CODES, type TypeCode } from '../../common/assignment/types'
import type { JobKind } from '../../common/records/job'
import { lexicon } from '../../common/text/lexicon'
import { simplified } from '../../common/text/simplified'

/** Models name types also by what lies there, or in English; a class says with other words what is to be done. */
const typeNames = lexicon<TypeCode>(`
recite   recite recitation reciting memorize memorization
copy     copying copybook handwriting 生字 生词
essay    essay composition writing 写作
paper    paper exam test quiz exercise exercises worksheet worksheets 测试 考试
reading  reading
`)

/** The type that a model wrote as its code or in Chinese, or "other". */
export function normalizeAssignmentType(value: unknown): TypeCode {
  const name = simplified(plainText(value)).toLowerCase()
  return (
    TYPE_CODES.find((type) => type === name) ??
    LEGACY_LABEL_TO_CODE.get(name) ??
    codeInWords(name) ??
    typeNames(name)[0]?.kind ??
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

/** The subject of homework: 奥数 and the like, which a family has in its list, may stand in its title alone. */
export function subjectOfWork(value: unknown, title: string, subjects: readonly string[] = []): string {
  const given = normalizeSubject(value)
  const own = ownSubject(title, subjects)
  // Models don't know the list, and call 阅读 语文.
  if (own && WORK_OF[own] === given) return own
  return ownSubject(`${plainText(value)} ${title}`, subjects) ?? given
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
