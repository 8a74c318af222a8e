/** What a wrong item comes from, in words that tell a parent something: the knowledge points and the cause. */
import {
  DIAG_COMBO_MAX,
  DIAG_LABEL_MAX,
  isVague,
  parseLectureDiagnosis,
} from '../../common/lecture/diagnosis'
import { lectureWrongSections } from '../../common/lecture/report'
import type { Assignment } from '../../common/records/assignment'
import type { WrongDiagnosis, WrongItem } from '../../common/records/study'
import { factLabel, UNSORTED } from './factLabels'

/** Papers, chapters and work to do; 核心价值观, 综合国力 and 篇章结构 are real points. */
const GENERIC_KP_RE =
  /练习|试卷|模拟(?:试?[卷题]|考|测|训练|$)|复习|作业|[上下全中分]册|第.{1,3}册|必修|年级|学期|综合(?:[题卷]|练|测|检|评|考|训练|复习|运用|应用|提升|$)|章节|单元(?![音格])|测试(?:[题卷]|$)|月考|期中|期末|知识点|错题|核心(?:知识|考点|内容|$)|卷面|这一科|本页|该题|第.{1,3}[篇章]|篇$|暂未|未细分|还没|补齐|(?<![分弄搞])不清楚|看不清|待补|^其他$/
const MAP_HEADINGS = /^(?:知识|大纲|框架|总结|小结|复习|目录|核心知识点|注意事项|知识点)$/
const MAX_MAP_LABELS = 40

export function isSpecificKp(value: unknown): boolean {
  const label = factLabel(value, DIAG_COMBO_MAX)
  return label.length >= 2 && !GENERIC_KP_RE.test(label) && /[\u4e00-\u9fa5a-z]/i.test(label)
}

function isSpecificCause(value: unknown): boolean {
  const label = factLabel(value, DIAG_LABEL_MAX)
  return label.length >= 2 && !isVague(label) && !label.includes('还在补齐')
}

const closed = (text: string): string => text.replace(/\s/g, '')

/** The headings of an assignment's outline. */
function knowledgeMapLabels({ board }: Pick<Assignment, 'board'>): string[] {
  const labels = new Set<string>()
  for (const line of (board?.knowledgeMap ?? '').split('\n')) {
    const heading = line.replace(/^\s*(?:[-*+]\s*)?(?:#{1,6}\s*)?/, '')
    const label = factLabel(heading.split(/[：:]/)[0], DIAG_LABEL_MAX)
    if (label && label !== UNSORTED && !MAP_HEADINGS.test(label)) labels.add(label)
    if (labels.size === MAX_MAP_LABELS) break
  }
  return [...labels]
}

/** Answers for the wrong items of one review; the report of an assignment is read once for all of its items. */
export class WrongCauses {
  readonly #assignments: ReadonlyMap<string, Assignment>
  readonly #sections = new Map<string, ReturnType<typeof lectureWrongSections>>()

  constructor(assignments: readonly Assignment[]) {
    this.#assignments = new Map(assignments.map((assignment) => [assignment.id, assignment]))
  }

  #sectionsOf(id: string) {
    const known =
      this.#sections.get(id) ?? lectureWrongSections(this.#assignments.get(id)?.board?.lectureReport)
    this.#sections.set(id, known)
    return known
  }

  /** The stored diagnosis; items from before there was one find theirs in the report. */
  #diagnosisOf({ diagnosis, assignmentId, question, questionText }: WrongItem): WrongDiagnosis | undefined {
    if (Array.isArray((diagnosis as WrongDiagnosis | undefined)?.kp)) return diagnosis
    const wanted = closed(factLabel(question) || factLabel(questionText))
    if (!wanted) return undefined
    const section = this.#sectionsOf(assignmentId).find(({ label, heading }) => {
      const short = closed(label)
      return short === wanted || closed(heading).includes(wanted) || wanted.includes(short)
    })
    return section && parseLectureDiagnosis(section.body)
  }

  /** Empty where nothing more than "careless" is known. */
  causeOf(item: WrongItem): string {
    const cause = this.#diagnosisOf(item)?.cause
    return isSpecificCause(cause) ? factLabel(cause, DIAG_LABEL_MAX) : ''
  }

  pointsOf(item: WrongItem): string[] {
    const diagnosis = this.#diagnosisOf(item)
    const diagnosed = specific([...(diagnosis?.kp ?? []), diagnosis?.combo])
    if (diagnosed.length) return diagnosed.slice(0, 3)
    const graph = (item.graph ?? []).map((node) => (node as { kp?: unknown } | null)?.kp)
    const own = specific([item.knowledgePoint, ...graph])
    if (own.length) return own.slice(0, 2)
    const assignment = this.#assignments.get(item.assignmentId)
    const text = closed([item.reason, item.questionText, item.question].join(''))
    return specific(assignment ? knowledgeMapLabels(assignment) : [])
      .filter((label) => text.includes(label))
      .sort((a, b) => b.length - a.length)
      .slice(0, 2)
  }
}

const specific = (candidates: readonly unknown[]): string[] => [
  ...new Set(candidates.filter(isSpecificKp).map((label) => factLabel(label, DIAG_COMBO_MAX))),
]
