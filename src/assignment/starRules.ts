/** For what an assignment earns stars, and how many. */
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { dayStr } from '../../common/time/days'
import { isAssignmentDone } from './records'
import { sessionEnd } from './sessionSeen'
import { readAloudPassed } from './readAloud'
import { wrongCounts } from './wrongStats'

export const STAR_GLYPH = '⭐'

const STUDY_TIME_STAR_MS = 120_000
const NO_WRONG_BONUS_STARS = 2
const STAR_TITLE_HIGH = 5

interface StarRule {
  mark: string
  text: string
  /** What the rule brings. */
  stars: string
}

export const STAR_RULES: readonly StarRule[] = [
  { mark: '①', text: '思维导图完成开口朗读，把大纲读出来', stars: '1 颗' },
  { mark: '②', text: '知识清单完成开口朗读，把知识点读出来', stars: '1 颗' },
  { mark: '③', text: '做作业记录累满2分钟，作业过程记下来', stars: '1 颗' },
  { mark: '④', text: '作业上交完成口头总结，把学到的说出来', stars: '1 颗' },
  { mark: '⑤', text: '归纳总结没有错题，即刻获得两星', stars: `${NO_WRONG_BONUS_STARS} 颗` },
  { mark: '⑥', text: '学透错题最关键，每掌握一道得一星', stars: '每道 1 颗' },
]

export const expressionDone = ({ expression }: Pick<Assignment, 'expression'>): boolean =>
  (expression?.quizAt ?? 0) > 0 || (expression?.summaryAt ?? 0) > 0

type Worked = Pick<Assignment, 'companion' | 'companionLog' | 'practice'>

/** The time spent with the companion, a running session included, and in the recitation workbench. */
export function studyTimeMs({ companion, companionLog = [], practice }: Worked, now: number): number {
  const finished = companionLog.filter(({ startedAt, endedAt }) => startedAt > 0 && endedAt > startedAt)
  const runs =
    companion &&
    companion.startedAt > 0 &&
    !companion.endedAt &&
    !finished.some(({ startedAt }) => startedAt === companion.startedAt)
  const recited = (practice?.logs ?? []).map(({ kind, stats }) => (kind === 'recite' ? (stats?.ms ?? 0) : 0))
  return [
    ...finished.map(({ startedAt, endedAt }) => endedAt - startedAt),
    runs ? sessionEnd(companion, now) - companion.startedAt : 0,
    ...recited,
  ].reduce((sum, ms) => sum + Math.max(0, ms), 0)
}

export const assignmentWrongItems = (
  { id, wrongItemIds }: Pick<Assignment, 'id' | 'wrongItemIds'>,
  all: readonly WrongItem[],
): WrongItem[] =>
  all.filter((item) => (wrongItemIds?.length ? wrongItemIds.includes(item.id) : item.assignmentId === id))

/** The stars of each rule, in their order; a rule is lit when it brings any. `wrong` are the assignment's own items. */
export function starScores(assignment: Assignment, wrong: readonly WrongItem[], now: number): number[] {
  const { total, mastered } = wrongCounts(wrong)
  return [
    readAloudPassed(assignment, 'map') ? 1 : 0,
    readAloudPassed(assignment, 'preview') ? 1 : 0,
    studyTimeMs(assignment, now) >= STUDY_TIME_STAR_MS ? 1 : 0,
    expressionDone(assignment) ? 1 : 0,
    isAssignmentDone(assignment) && total === 0 ? NO_WRONG_BONUS_STARS : 0,
    mastered,
  ]
}

export const assignmentStars = (assignment: Assignment, all: readonly WrongItem[], now: number): number[] =>
  starScores(assignment, assignmentWrongItems(assignment, all), now)

export const starTotal = (stars: readonly number[]): number => stars.reduce((sum, n) => sum + n, 0)

export const starTitle = (total: number): string => {
  if (total >= STAR_TITLE_HIGH) return '超级无敌棒！'
  return total <= 2 ? '继续加油！' : '很好！很棒！'
}

/** The day whose stars an assignment counts for: that of its creation, wherever it was moved since. */
export const createdDayOf = ({ createdAt }: Pick<Assignment, 'createdAt'>): string =>
  createdAt > 0 ? dayStr(createdAt) : ''

export const dayStarsOf = (
  assignments: readonly Assignment[],
  wrongItems: readonly WrongItem[],
  day: string,
  now: number,
): number =>
  assignments
    .filter((assignment) => createdDayOf(assignment) === day)
    .reduce((sum, assignment) => sum + starTotal(assignmentStars(assignment, wrongItems, now)), 0)
