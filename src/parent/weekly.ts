/** Sends the parents a review of the last seven days when there is a new one to tell. */
import { todayStr } from '../../common/time/date'
import { addDays, dateOf } from '../../common/time/days'
import { bySubjectsNow, effectiveAssignTypes, effectiveSubjects } from '../assignment/dictionary'
import { bridge } from '../bridge'
import { readAssignment } from '../assignment/stored'
import { hashText36 } from './hash'
import { buildWeeklyReview, isInWeek } from './weeklyReview'

/** The last review that the parents got. */
const WEEKLY_REVIEW_KEY = 'parent-weekly-review'

function lastHash(): unknown {
  try {
    return (JSON.parse(localStorage.getItem(WEEKLY_REVIEW_KEY) ?? '') as { hash?: unknown } | null)?.hash
  } catch {
    return undefined
  }
}

/**
 * Answers whether the parents have it. `force` sends it even when nothing has changed; `shared` tells that other users of
 * the computer send one too. Never raises.
 */
export const syncWeeklyReview = (force = false, shared = false): Promise<boolean> =>
  sync(force, shared).catch(() => false)

async function sync(force: boolean, shared: boolean): Promise<boolean> {
  const day = todayStr()
  // A list that can't be read is not an empty one: the parents would be told of a week without homework.
  const [work, questions, wrongItems, settings, usage] = await Promise.all([
    bridge.listAssignmentWork(),
    bridge.qaLog(),
    bridge.listWrongItems(),
    bridge.getSettings(),
    bridge.tokenQuery({ fromTs: dateOf(addDays(day, -6)).getTime(), pageSize: 1 }).then(
      ({ summary: { totalCalls, totalTokens, totalCost } }) => ({
        calls: totalCalls,
        tokens: totalTokens,
        cost: totalCost,
      }),
      () => undefined,
    ),
  ])
  if (work.length + questions.length + wrongItems.length === 0) return true
  const wanted = new Set([
    ...work.filter(({ date }) => isInWeek(date, day)).map(({ id }) => id),
    ...wrongItems.filter(({ date }) => isInWeek(date, day)).map(({ assignmentId }) => assignmentId),
  ])
  // The parents see the last one only: a week without homework would wipe that of another user.
  if (shared && wanted.size === 0) return true
  const found = await Promise.all([...wanted].map((id) => readAssignment(id)))
  const subjects = effectiveSubjects(settings.subjects)
  const text = buildWeeklyReview({
    day,
    work: bySubjectsNow(work, subjects),
    assignments: bySubjectsNow(
      found.filter((one) => one !== null),
      subjects,
    ),
    questions,
    wrongItems: bySubjectsNow(wrongItems, subjects),
    usage,
    types: effectiveAssignTypes(settings.assignTypes),
  })
  const hash = hashText36(text)
  if (!force && hash === lastHash()) return true
  // It may arrive although its answer gets lost: then the parents don't have the one before.
  localStorage.removeItem(WEEKLY_REVIEW_KEY)
  const at = Date.now()
  const reply = await bridge.parentPushWeeklyReview(text, at)
  if (reply.ok) localStorage.setItem(WEEKLY_REVIEW_KEY, JSON.stringify({ day, hash, at }))
  return reply.ok
}
