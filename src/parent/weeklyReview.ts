/** The parents' account of the last seven days: plain text by fixed rules, from what is stored. */
import { isWholeReport } from '../../common/assignment/checked'
import { DIAG_COMBO_MAX, DIAG_LABEL_MAX } from '../../common/lecture/diagnosis'
import type { AssignTypeEntry, Assignment, AssignmentWork } from '../../common/records/assignment'
import type { QaEntry } from '../../common/records/conversation'
import type { WrongItem } from '../../common/records/study'
import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { canonicalTypeId, subjectLabelOf, typeLabelOf } from '../assignment/dictionary'
import { checkedAs, lacksMistakes } from '../../common/assignment/types'
import { wrongCounts } from '../assignment/wrongStats'
import { companionSegments, type CompanionSegment } from '../report/segments'
import { asksOf } from '../review/summary'
import {
  countByLabel,
  countsText,
  factLabel,
  minutesText,
  mostFirst,
  questionCategory,
  UNSORTED,
} from './factLabels'
import { WrongCauses } from './wrongCauses'

export interface WeekRecords {
  /** The last of the seven days. */
  day: string
  /** Every assignment: the week's questions and work may be about an older one. */
  work: readonly AssignmentWork[]
  /** Those of the week and those of its wrong items, whole. */
  assignments: readonly Assignment[]
  questions: readonly QaEntry[]
  wrongItems: readonly WrongItem[]
  /** The model usage of the week, where it could be read. */
  usage: { calls: number; tokens: number; cost: number } | undefined
  types: readonly AssignTypeEntry[]
}

const NO_ASSIGNMENT = '未关联作业'

export const isInWeek = (day: string, last: string): boolean => day >= addDays(last, -6) && day <= last

export function buildWeeklyReview(records: WeekRecords): string {
  const { day, types, usage } = records
  const inWeek = (one: string) => isInWeek(one, day)
  const subjects = new Map(records.work.map(({ id, subject }) => [id, subjectLabelOf(subject)]))
  const assignments = records.assignments.filter(({ date }) => inWeek(date))
  const found = records.wrongItems.filter(({ date }) => inWeek(date))
  // What the pupil sets aside is often none: a slip of the model would tell the parents what he is weak at.
  const wrong = found.filter(({ state }) => state !== 'ignored')
  const ignored = found.length - wrong.length
  const older = records.wrongItems.filter(({ date, state }) => state === 'open' && !inWeek(date)).length
  const questions = asksOf(records.questions).filter(({ at }) => at > 0 && inWeek(todayStr(at)))
  const segments = companionSegments({ assignments: records.work, now: day, days: 7 })
  const causes = new WrongCauses(records.assignments)
  return [
    homeworkText(assignments, types),
    timeText(segments),
    questionsText(
      questions.map(({ text, assignmentId = '' }) => ({ text, subject: subjects.get(assignmentId) })),
      wrong.map((item) => causes.pointsOf(item)),
    ),
    ...wrongTexts(wrong, causes, { older, ignored }, assignments),
    usageText(usage),
  ].join('\n\n')
}

function homeworkText(assignments: readonly Assignment[], types: readonly AssignTypeEntry[]): string {
  if (!assignments.length) return '【作业数量】近 7 天没有登记作业。'
  const bySubject = countByLabel(assignments, ({ subject }) => subjectLabelOf(subject))
  const byType = countByLabel(assignments, ({ type }) => typeLabelOf(canonicalTypeId(type), types))
  return `【作业数量】近 7 天共登记 ${assignments.length} 份作业。${countsText(bySubject, '份')}；按类型：${countsText(byType, '份')}。`
}

function timeText(segments: readonly CompanionSegment[]): string {
  const total = Math.round(segments.reduce((sum, { minutes }) => sum + minutes, 0))
  if (total <= 0) return '【作业时长】近 7 天没有记录到写作业计时。'
  const bySubject = new Map<string, number>()
  for (const { subject, minutes } of segments) {
    const label = factLabel(subjectLabelOf(subject), 12)
    bySubject.set(label, (bySubject.get(label) ?? 0) + minutes)
  }
  // A subject that was only opened for some seconds is not told as "0 分钟".
  const most = [...bySubject]
    .sort(mostFirst)
    .map(([label, minutes]) => [label, Math.round(minutes)] as const)
    .filter(([, minutes]) => minutes > 0)
  return `【作业时长】累计写作业 ${minutesText(total)}。${most.length ? `${countsText(most, '分钟')}。` : ''}`
}

function questionsText(
  questions: readonly { text: string; subject: string | undefined }[],
  /** Those of each wrong item. */
  points: readonly (readonly string[])[],
): string {
  if (!questions.length) return '【作业提问】近 7 天没有提问记录。'
  const bySubject = countByLabel(questions, ({ subject }) => subject ?? NO_ASSIGNMENT)
  const kinds = countByLabel(questions, ({ text }) => questionCategory(text)).slice(0, 2)
  const focus = countByLabel(points.flat(), (point) => point, DIAG_COMBO_MAX)
    .map(([label]) => label)
    .filter((label) => label !== UNSORTED)
    .slice(0, 2)
  const most = bySubject[0]?.[0]
  const unknown = points.length ? '本周错题暂未细分到具体知识点' : ''
  const conclusion = focus.length
    ? `结合近 7 天错题，${focus.join('、')} 值得重点关注，可能是本周主要疑问点`
    : most !== NO_ASSIGNMENT
      ? `${most}是提问最集中的科目，可能是本周主要疑问点${unknown && `（${unknown}）`}`
      : unknown
  return `【作业提问】累计提问 ${questions.length} 次。${countsText(bySubject, '次')}。从问法看，以 ${countsText(kinds, '次')} 为主${conclusion && `；${conclusion}`}。`
}

/** A paper whose answers nobody has looked through. */
const isUnchecked = (assignment: Assignment) =>
  checkedAs(assignment.type) === 'paper' && assignment.images.after.length > 0 && !isWholeReport(assignment)

/** One paragraph on all of them, and one on each of the subjects with the most. */
function wrongTexts(
  wrong: readonly WrongItem[],
  causes: WrongCauses,
  { older, ignored }: Record<'older' | 'ignored', number>,
  assignments: readonly Assignment[],
): string[] {
  const unchecked = assignments.filter(isUnchecked).length
  const aside = ignored ? `有 ${ignored} 道孩子标成了不用复习，没有算在里面。` : ''
  if (!wrong.length) {
    // What was handed in and is never searched for mistakes may hold some.
    if (!unchecked && assignments.some(({ type, images }) => lacksMistakes(type) && images.after.length > 0))
      return older ? [`【错题情况】还有 ${older} 道以前的错题待复习。${aside}`] : []
    const rest = older ? `还有 ${older} 道以前的错题待复习` : '错题库里也没有需要复盘的题'
    // Nobody may have looked at some of the homework, so that no more can be said.
    const found = unchecked ? `的作业里还没有找到错题，但有 ${unchecked} 份没有检查完` : '没有新增错题'
    return [`【错题情况】近 7 天${found}，${rest}。${aside}`]
  }
  const subjectOf = ({ subject }: WrongItem) => factLabel(subjectLabelOf(subject))
  const subjects = countByLabel(wrong, subjectOf).map(
    ([label]) => [label, wrong.filter((item) => (subjectOf(item) || UNSORTED) === label)] as const,
  )
  const { total, open, mastered } = wrongCounts(wrong)
  const list = subjects
    .slice(0, 6)
    .map(([label, items]) => `${label} ${items.length} 道（已掌握 ${wrongCounts(items).mastered} 道）`)
    .join('、')
  return [
    `【错题情况】近 7 天共 ${total} 道错题，其中通过错题库复盘已掌握 ${mastered} 道，还有 ${open} 道待复习。${list}。${aside}${unchecked ? `有 ${unchecked} 份作业还没有检查完。` : ''}`,
    ...subjects.slice(0, 4).map(([label, items]) => subjectText(label, items, causes)),
  ]
}

function subjectText(subject: string, items: readonly WrongItem[], causes: WrongCauses): string {
  const pointsOf = (some: readonly WrongItem[]) =>
    countByLabel(
      some.flatMap((item) => causes.pointsOf(item)),
      (point) => point,
      DIAG_COMBO_MAX,
    )
      .filter(([label]) => label !== UNSORTED)
      .slice(0, 6)
  const points = pointsOf(items)
  const reasons = countByLabel(
    items.map((item) => causes.causeOf(item)).filter(Boolean),
    (cause) => cause,
    DIAG_LABEL_MAX,
  ).slice(0, 3)
  const phrases = [
    points.length ? `错题集中在 ${countsText(points, '道')} 这几个具体知识点上` : '',
    reasons.length
      ? `错因以 ${countsText(reasons, '道')} 为主`
      : points.length
        ? '错因暂未细分到具体步骤'
        : `这 ${items.length} 道错题暂未细分到具体知识点，错因也暂未细分到具体步骤；重新做一次作后检查，就能看到具体涉及的定理、公式和判定方法`,
  ]
  // Nobody has to go over again what he has mastered.
  const open = items.filter(({ state }) => state === 'open')
  const weak = pointsOf(open)[0]
  const which = open.length === items.length ? '这几道错题' : `待复习的 ${open.length} 道`
  const advice = weak
    ? `建议先把 ${weak[0]} 回炉，再做两道同类题验证。`
    : open.length
      ? `建议把${which}按作业顺序重做一遍，再对照讲评看看卡在哪一步。`
      : ''
  return `${subject}这一科共 ${items.length} 道错题，${phrases.filter(Boolean).join('；')}。${advice}`
}

const whole = (count: number): number => Math.max(0, Math.round(count || 0))

function usageText(usage: WeekRecords['usage']): string {
  if (!usage) return '【Token消耗】暂时读不到本机用量台账。'
  const tokens = whole(usage.tokens).toLocaleString('en-US')
  return `【Token消耗】近 7 天累计调用 ${whole(usage.calls)} 次，消耗 ${tokens} Tokens，约 ${usage.cost.toFixed(2)} 元。`
}
