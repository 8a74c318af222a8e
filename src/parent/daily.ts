/** Keeps what the parents know up to date while the computer is linked. Nothing of it reaches the pupil. */
import { homeworkOf } from '../../common/assignment/homeworkOf'
import { oneByOne } from '../../common/order/oneByOne'
import { todayStr } from '../../common/time/date'
import { addDays, dateOf, isDayStr } from '../../common/time/days'
import { NIGHT_ENDS, reloadHeads, useDay } from '../assignment/day'
import { bySubjectsNow, effectiveAssignTypes, effectiveSubjects } from '../assignment/dictionary'
import { wholeRecord } from '../assignment/records'
import { bridge } from '../bridge'
import { useCompanionSession } from '../companion/session'
import { onImageChanged } from '../images/revisions'
import { markParentSummaryDirty, onParentSummaryDirty } from '../window/summaryDirty'
import { changedDays } from './changedDays'
import { buildParentDailySummary } from './dailySummary'
import { DueDays } from './dueDays'
import { hashText36 } from './hash'
import { greetParents, hasNewParent } from './newParents'
import { forgetPhoto, pushDayPhotos } from './photos'
import { syncWeeklyReview } from './weekly'

/** A burst of work is told once, after its end. */
const PUSH_AFTER_MS = 20_000
const AGAIN_AFTER_MS = 300_000
const CLOCK_MS = 60_000
/** What the parents read of a running session is no older than this. */
const SESSION_NEWS_MS = 600_000

/** The summary of a day as the parents would see it now. */
async function summaryOf(day: string) {
  const assignments = (await bridge.listAssignments(day)).map(wholeRecord)
  const ids = assignments.map(({ id }) => id)
  const wrongIds = [...new Set(assignments.flatMap(({ wrongItemIds }) => wrongItemIds))]
  const toTs = dateOf(addDays(day, 1)).getTime() - 1
  const usageSince = (fromTs?: number) =>
    bridge.tokenQuery({ fromTs, toTs, pageSize: 1 }).then(
      ({ summary }) => summary,
      () => undefined,
    )
  // Without the homework and its records the parents would be told that nothing was done: they keep what they have.
  const [settings, dayUsage, allUsage, wrongItems, operations, questions] = await Promise.all([
    bridge.getSettings(),
    usageSince(dateOf(day).getTime()),
    usageSince(),
    wrongIds.length ? bridge.listWrongItemsByIds(wrongIds) : [],
    bridge.opLog(ids),
    bridge.qaLog(ids),
  ])
  const summary = buildParentDailySummary({
    studentName: settings.nickname ?? '',
    isPast: day < todayStr(),
    assignments: bySubjectsNow(assignments, effectiveSubjects(settings.subjects)),
    wrongItems,
    operations,
    questions,
    activeId: useCompanionSession.getState().assignmentId,
    types: effectiveAssignTypes(settings.assignTypes),
    typeFeatures: settings.typeFeatures,
    dayUsage,
    allUsage,
  })
  return { ids, summary }
}

class ParentNews {
  readonly #due = new DueDays()
  /** The summaries that the parents have, by day; one is only sent again once another would be. */
  readonly #sent = new Map<string, string>()
  readonly #inTurn = oneByOne()
  /** Days from before the link are nobody's business. */
  #linked = true
  #today = todayStr()
  #reviewDue = true
  #toldAt = -Infinity
  #soon: ReturnType<typeof setTimeout> | undefined
  #again: ReturnType<typeof setTimeout> | undefined
  #ended = false

  start(): () => void {
    const clock = setInterval(() => this.#followClock(), CLOCK_MS)
    const ends = [
      () => clearInterval(clock),
      onParentSummaryDirty((about) => this.#changed(this.#dayOf(about))),
      bridge.onParentWantSummary(() => {
        this.#reviewDue = true
        void this.#tell(true)
      }),
      bridge.onParentChanged(() => void this.#welcome()),
      useDay.subscribe((now, before) => {
        if (before.loaded && now.assignments !== before.assignments) markParentSummaryDirty()
        if (before.heads && now.heads && now.heads !== before.heads) {
          const days = changedDays(before.heads, now.heads)
          if (days.length) this.#changed(...days)
        }
      }),
      onImageChanged((name) => {
        const days = forgetPhoto(name)
        if (days.length) this.#changed(...days)
      }),
    ]
    void this.#tell(true)
    return () => {
      this.#ended = true
      clearTimeout(this.#soon)
      clearTimeout(this.#again)
      ends.forEach((end) => end())
    }
  }

  /** The computer may be off before the parents are told, so the day is written down at once. */
  #changed(...days: string[]): void {
    const now = Date.now()
    // Whoever still works after midnight is at the evening's homework.
    const due = new Set([todayStr(now - NIGHT_ENDS * 3_600_000), todayStr(now), ...days.filter(isDayStr)])
    if (this.#linked) for (const day of due) this.#due.note(day)
    clearTimeout(this.#soon)
    this.#soon = setTimeout(() => void this.#tell(), PUSH_AFTER_MS)
  }

  #dayOf(dialogue: string): string {
    const homework = homeworkOf(dialogue)
    return useDay.getState().heads?.find(({ id }) => id === homework)?.date ?? ''
  }

  /** The window may stay open for weeks. */
  #followClock(): void {
    // Work in the background may have changed homework that no screen shows.
    void reloadHeads()
    const today = todayStr()
    const isNewDay = today !== this.#today
    const isSessionDue =
      !!useCompanionSession.getState().assignmentId && performance.now() - this.#toldAt >= SESSION_NEWS_MS
    this.#today = today
    this.#reviewDue ||= isNewDay
    if (isNewDay || isSessionDue) void this.#tell()
  }

  async #welcome(): Promise<void> {
    const status = await bridge.parentStatus().catch(() => undefined)
    if (status) this.#linked = status.linked
    // A code alone binds nobody who could be told.
    if (status?.linked && status.parents.length) await this.#tell()
  }

  /** `force` sends today's summary even when nothing has changed. */
  #tell(force = false): Promise<void> {
    return this.#inTurn(async () => {
      if (!(await this.#tellAll(force).catch(() => false))) this.#tryAgain()
    })
  }

  #tryAgain(): void {
    clearTimeout(this.#again)
    if (!this.#ended) this.#again = setTimeout(() => void this.#tell(), AGAIN_AFTER_MS)
  }

  /** Answers whether everything arrived. */
  async #tellAll(force: boolean): Promise<boolean> {
    this.#toldAt = performance.now()
    const [{ linked, pairedAt, parents, lastPullAt }, { users, currentUser }] = await Promise.all([
      bridge.parentStatus(),
      bridge.userList(),
    ])
    this.#due.open(currentUser)
    this.#linked = linked
    if (!linked) return true
    const isNew = hasNewParent(parents)
    const shared = users.length > 1
    const today = todayStr()
    // A code for another parent doesn't end what the others may know.
    const since = [pairedAt, ...parents.map(({ createdAt }) => createdAt)].filter((at) => at > 0)
    const first = since.length ? todayStr(Math.min(...since)) : ''
    // They were bound on a day to come: the clock is behind, and would tell them of a week without homework.
    if (first > addDays(today, 1)) return false
    const due = this.#due.before(today)
    const wantedDays = due.filter((day) => day >= first)
    // Only the service knows since when the others are bound.
    let all = !!lastPullAt || wantedDays.length === due.length
    for (const day of [...wantedDays, today]) {
      const wanted = day === today && (force || isNew)
      all = (await this.#tellDay(day, shared, wanted).catch(() => false)) && all
    }
    if (this.#reviewDue || isNew) {
      this.#reviewDue = !(await syncWeeklyReview(isNew, shared))
      all &&= !this.#reviewDue
    }
    if (all) greetParents(parents)
    return all
  }

  async #tellDay(day: string, shared: boolean, force: boolean): Promise<boolean> {
    const { news } = this.#due
    const { ids, summary } = await summaryOf(day)
    // The users of a computer share one summary a day: who has done nothing would wipe the other's.
    if (shared && ids.length === 0 && !this.#due.hasTold(day)) {
      this.#due.settle(day)
      return true
    }
    const hash = hashText36(JSON.stringify(summary))
    if (force || hash !== this.#sent.get(day)) {
      // It may arrive although its answer gets lost: whatever comes next is news again.
      this.#sent.delete(day)
      this.#due.told(day)
      if (!(await bridge.parentPushSummary(summary, day)).ok) return false
      this.#sent.set(day, hash)
    }
    void pushDayPhotos(day, ids).then((all) => {
      if (!all) this.#tryAgain()
      // Should the computer go off, nobody but the next start could tell how long a session lasted.
      else if (news === this.#due.news && !ids.includes(useCompanionSession.getState().assignmentId))
        this.#due.settle(day)
    })
    return true
  }
}

/** Answers the function that ends it. */
export const watchParentSummary = (): (() => void) => new ParentNews().start()
