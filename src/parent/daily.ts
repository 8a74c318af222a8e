/** Keeps the parents' view of today up to date while the computer is linked. Nothing of it reaches the pupil. */
import { todayStr } from '../../common/time/date'
import { dateOf } from '../../common/time/days'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { useDay } from '../assignment/day'
import { wholeRecord } from '../assignment/records'
import { bridge } from '../bridge'
import { useCompanionSession } from '../companion/session'
import { oneByOne } from '../../common/order/oneByOne'
import { markParentSummaryDirty, onParentSummaryDirty } from '../window/summaryDirty'
import { buildParentDailySummary } from './dailySummary'
import { hashText36 } from './hash'
import { pushDayPhotos } from './photos'

/** A burst of work is told once, after its end. */
const PUSH_AFTER_MS = 20_000

/** The summary that the parents have; it is only sent again once another one would be. */
let lastHash = ''

const inTurn = oneByOne()

/** `force` sends it even when nothing has changed. */
const syncParentSummary = (force: boolean): Promise<void> => inTurn(() => sync(force)).catch(() => {})

const usageSince = (fromTs?: number) =>
  bridge.tokenQuery({ fromTs, pageSize: 1 }).then(
    ({ summary }) => summary,
    () => undefined,
  )

async function sync(force: boolean): Promise<void> {
  if (!(await bridge.parentStatus()).linked) return
  const day = todayStr()
  const assignments = (await bridge.listAssignments(day)).map(wholeRecord)
  const ids = assignments.map(({ id }) => id)
  const wrongIds = [...new Set(assignments.flatMap(({ wrongItemIds }) => wrongItemIds))]
  // Without the homework and its records the parents would be told that nothing was done: they keep what they have.
  const [settings, dayUsage, allUsage, wrongItems, operations, questions] = await Promise.all([
    bridge.getSettings().catch(() => undefined),
    usageSince(dateOf(day).getTime()),
    usageSince(),
    wrongIds.length ? bridge.listWrongItemsByIds(wrongIds) : [],
    bridge.opLog(ids),
    bridge.qaLog(ids),
  ])
  const summary = buildParentDailySummary({
    studentName: settings?.nickname ?? '',
    assignments,
    wrongItems,
    operations,
    questions,
    activeId: useCompanionSession.getState().assignmentId,
    types: effectiveAssignTypes(settings?.assignTypes),
    dayUsage,
    allUsage,
  })
  const hash = hashText36(JSON.stringify(summary))
  if (!force && hash === lastHash) return
  if ((await bridge.parentPushSummary(summary, day)).ok) lastHash = hash
  void pushDayPhotos(day, assignments)
}

/** Answers the function that ends it. */
export function watchParentSummary(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  const ends = [
    () => clearTimeout(timer),
    onParentSummaryDirty(() => {
      clearTimeout(timer)
      timer = setTimeout(() => void syncParentSummary(false), PUSH_AFTER_MS)
    }),
    bridge.onParentWantSummary(() => void syncParentSummary(true)),
    useDay.subscribe((now, before) => {
      if (now.assignments !== before.assignments) markParentSummaryDirty()
    }),
  ]
  void syncParentSummary(true)
  return () => ends.forEach((end) => end())
}
