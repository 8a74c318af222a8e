/** What the parents see of one day. */
import { checkedAs } from '../../common/assignment/types'
import type { AssignTypeEntry, Assignment } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { OpEntry, TokenSummary } from '../../common/records/ledger'
import type { ParentAssignmentSummary, ParentDailySummary } from '../../common/records/parent'
import type { WrongItem } from '../../common/records/study'
import { clipped, cut } from '../../common/text/cut'
import { typeLabelOf } from '../assignment/dictionary'
import { flowOf, type TypeFeatures } from '../assignment/features'
import { readAloudSummaryText } from '../assignment/readAloud'
import { titleOrHeading } from '../assignment/display'
import { isPartialReport } from '../../common/assignment/checked'
import { isAssignmentDone } from '../../common/assignment/done'
import { wrongItemsOf } from '../../common/assignment/wrongItemsOf'
import { isBeingChecked } from '../assignment/products'
import { assignmentStars } from '../assignment/starRules'
import { reciteStats, reciteSummaryLines } from '../recite/stats'
import { buildProcessReview, describeQuizTurns, firstStartTime } from '../review/summary'

/**
 * The lists may mix entries of several assignments; `summaryOf` picks out those of each.
 */
export interface DayRecords {
  studentName: string
  /** The day is over, and its summary is sent once more. */
  isPast?: boolean
  /** Those of the day. */
  assignments: readonly Assignment[]
  wrongItems: readonly WrongItem[]
  operations: readonly OpEntry[]
  questions: readonly QaEntry[]
  /** The assignment that the homework companion runs on; empty when it doesn't. */
  activeId: string
  types: readonly AssignTypeEntry[]
  typeFeatures?: TypeFeatures
  /** The model usage of the day and of everything on record, where it could be read. */
  dayUsage: TokenSummary | undefined
  /**
   * Only its cost is told, as `costFenTotal`.
   */
  allUsage: TokenSummary | undefined
}

/**
 * `MAX_LABELS` counts questions, the first one included; the other two limit the length of a text.
 */
const MAX_BLOCK = 400
const MAX_LABELS = 30
const MAX_WRONG = 160

/**
 * Costs go out as whole fen, so 0.236 becomes 24. Usage that couldn't be read counts as 0, just
 * like none.
 */
const fenOf = (usage: TokenSummary | undefined): number => Math.round((usage?.totalCost ?? 0) * 100)

/**
 * `ParentNews` hashes the result to see whether there is news, so a value that changes without a
 * reason would make it send the day again.
 */
export function buildParentDailySummary(records: DayRecords): ParentDailySummary {
  const { dayUsage, allUsage } = records
  // Sorting works in place, so it gets a copy. Homework without a time of registration counts as 0
  // and comes first.
  const assignments = [...records.assignments].sort((a, b) => (a.createdAt || 0) - (b.createdAt || 0))
  const total = assignments.length
  const completed = assignments.filter(isAssignmentDone).length
  // To a past day, homework may also have been moved or added later.
  const [some, none] = records.isPast ? ['当天有', '当天没有作业。'] : ['今天登记', '今天还没有登记作业。']
  return {
    studentName: cut(records.studentName.trim(), 32),
    study: {
      assignmentsTotal: total,
      completed,
      subjects: [...new Set(assignments.map(({ subject }) => subject?.trim()).filter(Boolean))],
      gist: total ? `${some} ${total} 份作业，完成 ${completed} 份。` : none,
    },
    assignments: assignments.map((assignment) => summaryOf(assignment, records)),
    usage: {
      calls: dayUsage?.totalCalls ?? 0,
      totalTokens: dayUsage?.totalTokens ?? 0,
      costFen: fenOf(dayUsage),
      costFenTotal: fenOf(allUsage),
    },
  }
}

/** Registering homework is no work on it, nor is what the application then does by itself. */
const isPupils = ({ action, trigger }: OpEntry): boolean => action !== 'assign.create' && trigger !== 'auto'

function summaryOf(assignment: Assignment, records: DayRecords): ParentAssignmentSummary {
  const { id, subject, type, board, images, readAloud } = assignment
  const { typeFeatures } = records
  // An entry without an assignment belongs to none.
  const own = (entry: { assignmentId?: string }) => entry.assignmentId === id
  // Menu entries go before anything else looks at the operations, so they affect neither the
  // status nor the blocks of text.
  const operations = records.operations.filter((entry) => own(entry) && entry.action !== 'nav.menu')
  const questions = records.questions.filter(own)
  const readAloudText = readAloudSummaryText(readAloud?.map, readAloud?.preview)
  // One sign is enough. The log alone wouldn't do, as work may leave no entry in it, and entries
  // that the application made by itself don't count.
  const begun =
    records.activeId === id ||
    images.after.length > 0 ||
    firstStartTime(assignment) > 0 ||
    !!readAloudText ||
    operations.some(isPupils) ||
    questions.length > 0
  // Done comes first: finished homework is told as such even without a trace of work on it.
  const status = isAssignmentDone(assignment) ? 'done' : begun ? 'doing' : 'todo'
  const wrong = wrongHint(assignment, records.wrongItems)
  // A text of nothing but spaces counts as missing. One of several is enough: a filled
  // `practiceMapQuiz` alone makes `practice` true.
  const has = (...texts: (string | undefined)[]) => texts.some((text) => text?.trim())
  return {
    id,
    subject: cut(subject || '', 24),
    typeLabel: cut(typeLabelOf(type, records.types), 24),
    title: cut(titleOrHeading(assignment), 80),
    status,
    isRecite: flowOf(type) === 'recite',
    processBlocks: processBlocks(assignment, operations, questions, typeFeatures),
    knowledgeTabs: {
      mindmap: has(board?.knowledgeMap),
      checklist: has(board?.previewBrief),
      practice: has(
        board?.practiceMapFlash,
        board?.practiceMapCloze,
        board?.practiceMapQuiz,
        board?.practiceMap,
      ),
    },
    readAloudChars: { mindmap: readAloud?.map ?? 0, checklist: readAloud?.preview ?? 0 },
    stars: assignmentStars(assignment, records.wrongItems, Date.now(), isBeingChecked(assignment)),
    ...(readAloudText && { readAloudText }),
    ...(wrong && { wrong }),
  }
}

/**
 * Expects entries already picked for this homework. A block without text keeps its place and
 * label, so three come out, and a fourth for recitations.
 */
function processBlocks(
  assignment: Assignment,
  operations: OpEntry[],
  questions: QaEntry[],
  typeFeatures: TypeFeatures,
) {
  const { cycle, assist } = buildProcessReview(assignment, operations, questions, '', typeFeatures)
  const blocks = [
    { label: '作业周期', text: cycle },
    { label: '作业辅助', text: assist },
    { label: '完成测验', text: describeQuizTurns(questions) },
  ]
  // Asks for the flow instead of comparing the type itself, so that a type such as `recite_2` gets
  // the block as well.
  if (flowOf(assignment.type) === 'recite') {
    const told = reciteSummaryLines(reciteStats(assignment.practice?.logs))
    blocks.push({ label: '背诵工作台', text: told.join('') })
  }
  // Trimmed first, so that spaces at the ends don't use up the length.
  return blocks.map(({ label, text }) => ({ label, text: clipped(text.trim(), MAX_BLOCK) }))
}

/** What may be wrong in the work, for the types of homework where that can be said. */
function wrongHint(assignment: Assignment, all: readonly WrongItem[]): string {
  // Copying is judged by its miscopied characters and a paper by its wrong items. For the rest the
  // answer is empty, and `summaryOf` then leaves the field out.
  const code = checkedAs(assignment.type)
  const rest = isPartialReport(assignment) ? '（还没有检查完）' : ''
  if (code === 'copy') {
    const count = assignment.copyErrors?.length ?? 0
    return count ? `抄写错误 ${count} 处${rest}` : ''
  }
  if (code !== 'paper') return ''
  // Items without a question text are dropped before counting, so the number in the hint may be
  // lower than that of the items.
  const labels = wrongItemsOf(assignment, all)
    .map(({ question }) => question?.trim())
    .filter(Boolean)
  if (!labels.length) return ''
  // The number covers all labels, even when the list behind it ends early.
  let hint = `可能错${labels.length}题${rest}：${labels[0]}`
  // The 1 is for the separator. With 25 labels from 第1题（1） to 第25题（1） and no note on checking, the
  // twentieth brings the hint to 157 characters; the next would need 8 more, so the list ends
  // there.
  for (const label of labels.slice(1, MAX_LABELS)) {
    // A part of a label names another question.
    if (hint.length + 1 + label.length > MAX_WRONG) break
    hint += `、${label}`
  }
  // The loop measures only the labels that it adds; a very long first one is shortened here.
  return cut(hint, MAX_WRONG)
}
