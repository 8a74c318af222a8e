import { hasReport, isWholeReport } from '../../common/assignment/checked'
import { isTickedOff } from '../../common/assignment/done'
import { isMarked, isTypeCode, type TypeCode } from '../../common/assignment/types'
import { wrongItemsOf } from '../../common/assignment/wrongItemsOf'
import { BUTTONS, ROOMS, tabName } from '../../common/names'
import type { Assignment, AnalysisStatus, LectureVerdict } from '../../common/records/assignment'
import { dayLabel, weekdayLabel } from '../../common/time/labels'
import type { UnfinishedAssignment } from '../store/assignments'
import type { WrongItemState } from '../store/wrongItems'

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

const LABELS_SHOWN = 8

/** Says which questions went wrong, as far as a report tells; a child asks for just that. */
function markedWord(board: Assignment['board']): string {
  const questions = board?.lectureNav ?? []
  if (questions.length === 0) return '已批改'
  const found = (verdict: LectureVerdict, word: string) => {
    const labels = questions.filter((question) => question.verdict === verdict).map(({ label }) => label)
    const more = labels.length > LABELS_SHOWN ? `等 ${labels.length} 题` : ''
    return labels.length > 0 ? [`${word}：${labels.slice(0, LABELS_SHOWN).join('、')}${more}`] : []
  }
  const told = [...found('bad', '做错'), ...found('blank', '没作答'), ...found('unknown', '没看清或拿不准')]
  return `已批改（查了 ${questions.length} 题；${told.join('；') || '没有发现错题'}）`
}

const openCount = (items: readonly WrongItemState[]): number =>
  items.filter(({ state }) => state !== 'mastered' && state !== 'ignored').length

/** What the pupil has done since about the questions that went wrong; empty when none are in the book. */
function masteryWord(items: readonly WrongItemState[]): string {
  const named = (state: WrongItemState['state'], word: string) => {
    const labels = items
      .filter((item) => item.state === state)
      .map(({ question }) => question || '没题号的一题')
    const more = labels.length > LABELS_SHOWN ? `等 ${labels.length} 题` : ''
    return labels.length > 0 ? [`${word}：${labels.slice(0, LABELS_SHOWN).join('、')}${more}`] : []
  }
  if (items.length === 0) return ''
  const rest = [...named('mastered', '已掌握'), ...named('ignored', '已忽略')]
  return `，错题还有 ${openCount(items)} 道没掌握${rest.length > 0 ? `（${rest.join('；')}）` : ''}`
}

function studyWord(assignment: Assignment): string {
  const { studyStatus, images, type, board, homeworkMark } = assignment
  const wasMarked = isWholeReport(assignment) || !!homeworkMark?.questions?.length
  if (studyStatus === 'summarized') return '已总结'
  if (studyStatus === 'submitted') {
    if (wasMarked) return `已交答案，${markedWord(board)}`
    if (hasReport(board)) return '已交答案，只批改了一部分'
    return images?.after?.length && isMarked(type) ? '已交答案，待批改' : '已提交'
  }
  if (wasMarked) return `${markedWord(board)}，还没点确认完成`
  if (studyStatus === 'doing') return '进行中'
  if (isTickedOff(assignment)) return '已打勾完成'
  return TODO_WORD[isTypeCode(type) ? type : 'other']
}

const namesOf = (assignment: Pick<Assignment, 'subject' | 'title'>): [subject: string, title: string] => [
  (assignment.subject ?? '').trim() || '未知科目',
  (assignment.title ?? '').trim() || '（未命名作业）',
]

/** `wrong` are items of any homework. */
export function assignmentSummaryLine(assignment: Assignment, wrong: readonly WrongItemState[] = []): string {
  const [subject, title] = namesOf(assignment)
  // Every job leaves its mark there, also one that made no map.
  const analysis = assignment.board?.knowledgeMap?.trim()
    ? '图谱已生成'
    : (ANALYSIS_WORD[assignment.analysisStatus] ?? ANALYSIS_WORD.pending)
  return `- ${subject}｜${title}｜${analysis}，${studyWord(assignment)}${masteryWord(wrongItemsOf(assignment, wrong))}`
}

/** How many days back homework that wasn't finished is listed. */
export const EARLIER_DAYS = 7
const EARLIER_SHOWN = 10

/**
 * What the model is told about the day's homework and what is left of the days before, of which there may have been none;
 * empty without any homework.
 */
export function buildAssignmentSummary(
  assignments: Assignment[],
  date?: string,
  unfinished?: readonly UnfinishedAssignment[],
  /** The whole book; nothing when it could not be read. */
  wrong?: readonly WrongItemState[],
): string {
  const listed = assignments.filter((a) => a && (!date || a.date === date))
  if (listed.length === 0 && !unfinished) return ''
  listed.sort((a, b) =>
    a.subject === b.subject
      ? (a.createdAt || 0) - (b.createdAt || 0)
      : (a.subject ?? '').localeCompare(b.subject ?? '', 'zh'),
  )
  // The newest are what he most likely means.
  const left = (unfinished ?? []).toSorted((a, b) => (a.date < b.date ? 1 : a.date > b.date ? -1 : 0))
  const more = left.length - EARLIER_SHOWN
  return [
    '【今天的作业任务】',
    ...(listed.length > 0
      ? listed.map((one) => assignmentSummaryLine(one, wrong))
      : ['（今天还没有登记作业）']),
    ...(unfinished ? [`【前 ${EARLIER_DAYS} 天里还没点确认完成的作业】`] : []),
    // Otherwise nobody could tell whether yesterday's is done.
    ...(unfinished?.length === 0 ? ['（没有）'] : []),
    ...left
      .slice(0, EARLIER_SHOWN)
      .map(
        (one) => `- ${[`${dayLabel(one.date)}（${weekdayLabel(one.date)}）`, ...namesOf(one)].join('｜')}`,
      ),
    ...(more > 0 ? [`（还有 ${more} 份没列出来）`] : []),
    `（更早的作业不在这里：学生在首页的日历上点那一天就能看到。每周学的知识点在「${ROOMS.kb}」，做错的题在「${ROOMS.wrong}」${wrong?.length ? `，那里一共还有 ${openCount(wrong)} 道没掌握` : ''}。题目和错因也不在这里：问到某一题，就请他拍来；那份作业里看得到题目的，也可以打开它点「${BUTTONS.ask}」问。检查过的，错在哪写在它的「${tabName('lesson', 'paper')}」里。）`,
    '（以上由系统注入，供你了解学生当前的作业进度；学生若未主动提起，不必刻意复述。）',
  ].join('\n')
}
