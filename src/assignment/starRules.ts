/** For what an assignment earns stars, and how many. */
import { hasReport, isPartialReport, isUnjudged } from '../../common/assignment/checked'
import { wrongItemsOf } from '../../common/assignment/wrongItemsOf'
import { checkedAs, collectsMistakes, lacksMistakes } from '../../common/assignment/types'
import type { Assignment } from '../../common/records/assignment'
import type { WrongItem } from '../../common/records/study'
import { countNumeral } from '../../common/text/numerals'
import { dayStr } from '../../common/time/days'
import { knownCode } from './features'
import { isAssignmentDone } from '../../common/assignment/done'
import { sessionEnd } from './sessionSeen'
import { readAloudPassed } from './readAloud'
import { wrongCounts } from './wrongStats'

export const STAR_GLYPH = '⭐'

/** For each text that was read aloud. */
export const READ_ALOUD_STARS = 1
const STUDY_TIME_STAR_MINUTES = 2
const NO_WRONG_BONUS_STARS = 2
const STAR_TITLE_HIGH = 5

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

/**
 * What no check looks for isn't known to be missing. Copying errors are no wrong items, and stars that a first check is
 * about to take away would be no reward. One that was stopped or has failed takes nothing, unless a part of its report is
 * there: nobody knows what the rest would say.
 */
function mayHaveMistakes(assignment: Assignment, isChecking: boolean): boolean {
  const { type, copyErrors, board } = assignment
  if (lacksMistakes(type) || (knownCode(type) === 'copy' && copyErrors?.length)) return true
  if (!collectsMistakes(checkedAs(type))) return false
  return hasReport(board) ? isPartialReport(assignment) || isUnjudged(board) : isChecking
}

interface StarRule {
  key: string
  text: string
  /** What the rule brings, in words. */
  stars: string
  /** `wrong` are the assignment's own items; `isChecking` says whether its answers are being checked, or will be. */
  score: (assignment: Assignment, wrong: readonly WrongItem[], now: number, isChecking: boolean) => number
}

const RULES = [
  {
    key: 'map',
    text: '思维导图完成开口朗读，把大纲读出来',
    stars: `${READ_ALOUD_STARS} 颗`,
    score: (assignment) => (readAloudPassed(assignment, 'map') ? READ_ALOUD_STARS : 0),
  },
  {
    key: 'preview',
    text: '知识清单完成开口朗读，把知识点读出来',
    stars: `${READ_ALOUD_STARS} 颗`,
    score: (assignment) => (readAloudPassed(assignment, 'preview') ? READ_ALOUD_STARS : 0),
  },
  {
    key: 'time',
    text: `做作业记录累满${STUDY_TIME_STAR_MINUTES}分钟，作业过程记下来`,
    stars: '1 颗',
    score: (assignment, _, now) => Number(studyTimeMs(assignment, now) >= STUDY_TIME_STAR_MINUTES * 60_000),
  },
  {
    key: 'told',
    text: '作业上交完成口头总结，把学到的说出来',
    stars: '1 颗',
    score: (assignment) => Number(expressionDone(assignment)),
  },
  {
    key: 'flawless',
    text: `归纳总结没有错题，即刻获得${countNumeral(NO_WRONG_BONUS_STARS)}星`,
    stars: `${NO_WRONG_BONUS_STARS} 颗`,
    score: (assignment, wrong, _, isChecking) =>
      isAssignmentDone(assignment) && !wrong.length && !mayHaveMistakes(assignment, isChecking)
        ? NO_WRONG_BONUS_STARS
        : 0,
  },
  {
    key: 'mastered',
    text: '学透错题最关键，每掌握一道得一星',
    stars: '每道 1 颗',
    score: (_, wrong) => wrongCounts(wrong).mastered,
  },
] as const satisfies readonly StarRule[]

export type StarKey = (typeof RULES)[number]['key']

/** In the order in which they are shown and told to the parents. */
export const STAR_RULES: readonly (StarRule & { key: StarKey })[] = RULES

export const starRule = (key: StarKey) => STAR_RULES.find((rule) => rule.key === key)!

/** The stars of each rule, in their order. */
export function assignmentStars(
  assignment: Assignment,
  all: readonly WrongItem[],
  now: number,
  isChecking: boolean,
): number[] {
  const wrong = wrongItemsOf(assignment, all)
  return STAR_RULES.map(({ score }) => score(assignment, wrong, now, isChecking))
}

export const starTotal = (stars: readonly number[]): number => stars.reduce((sum, n) => sum + n, 0)

export const starTitle = (total: number): string => {
  if (total >= STAR_TITLE_HIGH) return '超级无敌棒！'
  return total <= 2 ? '继续加油！' : '很好！很棒！'
}

/** The day whose stars an assignment counts for: that of its creation, wherever it was moved since. */
export const createdDayOf = ({ createdAt }: Pick<Assignment, 'createdAt'>): string =>
  createdAt > 0 ? dayStr(createdAt) : ''

export const ONLY_FIRST_DAY = '登记作业那天得的星才能用来抽奖，以后再得的只会点亮。'

/** Its stars are counted for good: those that light up now change no balance. */
export const isPastDay = (assignment: Pick<Assignment, 'createdAt'>, now: number): boolean =>
  createdDayOf(assignment) !== '' && createdDayOf(assignment) < dayStr(now)

export const dayStarsOf = (
  assignments: readonly Assignment[],
  wrongItems: readonly WrongItem[],
  day: string,
  now: number,
  isChecking: (assignment: Assignment) => boolean,
): number =>
  assignments
    .filter((assignment) => createdDayOf(assignment) === day)
    .reduce(
      (sum, assignment) =>
        sum + starTotal(assignmentStars(assignment, wrongItems, now, isChecking(assignment))),
      0,
    )
