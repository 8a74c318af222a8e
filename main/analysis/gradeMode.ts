import { subjectMeant } from '../../common/assignment/subjects'
import { checkedAs, type TypeCode } from '../../common/assignment/types'
import { LECTURE_SUBJECT_DEFS } from '../prompts/texts/lectureSubjects'
import { resolvePrompt } from '../settings/resolvePrompt'

/** How finished work of one type is looked at. */
export interface GradeMode {
  type: TypeCode
  /** Question by question, with wrong items; anything else is checked as a whole. */
  isPaper: boolean
  /** Names the kind of report in the logs. */
  kind: string
  /** Captions of the job at its start and while pages are being written. */
  startPhase: string
  writePhase: string
}

export function gradeModeOf(storedType: string | null | undefined): GradeMode {
  const type = checkedAs(storedType)
  return type === 'paper'
    ? { type, isPaper: true, kind: '逐题', startPhase: '逐题讲评', writePhase: '写讲评' }
    : { type, isPaper: false, kind: '整体检查', startPhase: '整体检查', writePhase: '写检查' }
}

export function gradePromptOf(type: TypeCode, subject: string): string {
  if (type === 'paper') return lecturePagePromptOf(subject)
  if (type === 'copy') return resolvePrompt('assignment.checkCopy')
  return resolvePrompt(type === 'essay' ? 'assignment.checkEssay' : 'assignment.checkGeneric')
}

/** Names of subjects are free: the first one that the name contains or means decides, so that 初二物理 is physics. */
function lecturePagePromptOf(subject: string | null | undefined): string {
  const meant = subjectMeant(subject ?? '')
  const known = LECTURE_SUBJECT_DEFS.find(
    ({ name, alias = name }) => meant.includes(name) || meant.includes(alias),
  )
  return resolvePrompt(known?.id ?? 'assignment.lecturePage')
}
