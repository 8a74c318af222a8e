/*
 * Runs the summary watcher, the weekly review and the photo pushes against a fake bridge under a
 * fake clock, and checks what reaches the bridge and when. The variables below are the world: the
 * bridge reads them at each call, so a test changes homework, users, parents or the service's
 * answer by assigning to them. A push is recorded before it is answered, so refused ones show up
 * too. Most checks empty the record they read and so cover only what came since the previous one.
 * What the pushes remember in localStorage survives a simulated restart within a test, but not the
 * test itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { OpEntry, OpInput } from '../../common/records/ledger'
import type { BoundParent, ParentPhotoPush } from '../../common/records/parent'
import type { VeskoAPI } from '../../common/bridge/tables'
import { reloadHeads, useDay } from '../assignment/day'
import { makeAssignment } from '../assignment/records'
import { seeSession } from '../assignment/sessionSeen'
import { fakeBridge } from '../bridge'
import { useCompanionSession } from '../companion/session'
import { fakePixels } from '../images/fakePixels'
import { markImageChanged } from '../images/revisions'
import { noteOperation } from '../window/operationLog'
import { markParentSummaryDirty } from '../window/summaryDirty'
import { watchParentSummary } from './daily'
import { pushDayPhotos } from './photos'
import { syncWeeklyReview } from './weekly'

const DAY = '2026-03-05'
let stored: Assignment[]
let pairedAt: number
let linked: boolean
let accepts: boolean
let parents: BoundParent[]
let lastPullAt: number
let users: string[]
let summaries: { day: string | undefined; completed: number }[]
let reviews: string[]
let photos: ParentPhotoPush[]
let wantSummary = () => {}
let parentsChanged = () => {}
let stop = () => {}

/**
 * Looks at `accepts` when called, so one test can go from refusal to acceptance without a new
 * bridge.
 */
const reply = async () => (accepts ? { ok: true as const } : { ok: false as const, error: '忙' })
const members = (): Partial<VeskoAPI> => ({
  parentStatus: async () => ({ linked, pairedAt, parents, lastPullAt }) as never,
  // The first name is the current user: `['u2', 'u1']` is the same computer with the other one at
  // work.
  userList: async () => ({ users, currentUser: users[0]!, maxUsers: 2 }) as never,
  getSettings: async () => ({ nickname: '小满' }) as never,
  listAssignments: async (day) => stored.filter(({ date }) => date === day),
  listAssignmentWork: async () => stored,
  listAssignmentHeads: async () => stored,
  getAssignment: async (id) => stored.find((one) => one.id === id) ?? null,
  listWrongItems: async () => [],
  opLog: async () => [],
  qaLog: async () => [],
  // The comma records the push first and answers afterwards, so a refused one is counted as an
  // attempt.
  parentPushSummary: ({ study }, day) => (summaries.push({ day, completed: study.completed }), reply()),
  // Keeps the listener so that a test can fire the event itself. There is room for one; the
  // watcher started last replaces that of the one before.
  onParentChanged: (listener) => ((parentsChanged = listener), () => {}),
  parentPushWeeklyReview: (text) => (reviews.push(text), reply()),
  parentPushPhoto: (photo) => (photos.push(photo), reply()),
  // The number in a file name is the length of its picture data: `5.jpg` reads as five characters,
  // `540000.jpg` as 540,000.
  readImage: async (name) => `data:image/jpeg;base64,${'A'.repeat(Number(/\d+/.exec(name)?.[0]))}`,
  onParentWantSummary: (listener) => ((wantSummary = listener), () => {}),
})

beforeEach(() => {
  // The time has no zone and is therefore local, like the midnights that the tests compute.
  // Promises stay real.
  vi.useFakeTimers({
    now: new Date(`${DAY}T20:00`),
    toFake: ['Date', 'performance', 'setTimeout', 'clearTimeout', 'setInterval', 'clearInterval'],
  })
  // Marks of sent photos lie here. Left over, they would make the next test's pushes skip photos
  // of the same name.
  localStorage.clear()
  stored = [makeAssignment(DAY, { title: '练习' })]
  linked = accepts = true
  pairedAt = 0
  parents = []
  lastPullAt = 1
  users = ['u1']
  // This store belongs to the module and outlives a test, so it is put back by hand.
  useDay.setState({ loaded: true, heads: undefined })
  summaries = []
  reviews = []
  photos = []
  fakeBridge(members())
})
afterEach(() => {
  // The watcher ends while its bridge and the fake timers are still there. A test that starts none
  // calls the previous function again, which has to bear that.
  stop()
  fakeBridge(null)
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

/**
 * Also lets waiting promises go on, so `after(0)` finishes work that is due now without moving the
 * clock.
 */
const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)

const NEXT = '2026-03-06'
/**
 * Empties the record. `2026-03-05 1` means a summary for that day with one piece of homework
 * completed.
 */
const told = () => summaries.splice(0).map(({ day, completed }) => `${day} ${completed}`)
const finish = () => {
  stored = stored.map((one) => ({ ...one, studyStatus: 'submitted' }))
  markParentSummaryDirty()
}
/** The computer is off, and on again at this time. */
const restart = async (time: string) => {
  stop()
  // Moves the date without running any timer, so the hours between pass as they do on a computer
  // that is off.
  vi.setSystemTime(new Date(time))
  stop = watchParentSummary()
  await after(0)
}

it('sends the day once after a burst of work, and again only when it has changed or a parent asks', async () => {
  stop = watchParentSummary()
  await after(0)
  expect(told()).toEqual([`${DAY} 0`])
  // A mark alone is no news: the day reads as before, and nothing follows within 30 seconds.
  markParentSummaryDirty()
  await after(30_000)
  expect(told()).toEqual([])

  finish()
  // The second mark starts the wait of 20 seconds anew. With the change at 0 s and the mark at 10
  // s, nothing is sent up to 29.999 s, and one summary at 30 s.
  await after(10_000)
  markParentSummaryDirty()
  await after(19_999)
  expect(told()).toEqual([])
  await after(1)
  expect(told()).toEqual([`${DAY} 1`])
  // A parent who asks gets the day at once, although it equals what was sent last.
  wantSummary()
  await after(0)
  expect(told()).toEqual([`${DAY} 1`])
})

it('sends what was refused while the pairing was being opened as soon as it is open', async () => {
  const mother = { who: '妈妈', createdAt: 1 }
  parents = [mother]
  stop = watchParentSummary()
  await after(0)
  accepts = false
  parents = []
  await restart(`${NEXT}T07:00`)
  // Drops the refused attempts of the start, so that only later sendings count.
  told()
  accepts = true
  // Far less than the five minutes after which a failure is tried again, so what is sent below
  // comes from the event.
  await after(12_000)
  parentsChanged()
  await after(0)
  expect(told()).toEqual([])
  parents = [mother]
  // The first event brings the mother back and sends the day; the second finds the same list and
  // sends nothing.
  for (const news of [[`${NEXT} 0`], []]) {
    parentsChanged()
    await after(0)
    expect(told()).toEqual(news)
  }
})

it('sends a parent who asks the review as well, if the work of the day has changed it', async () => {
  stop = watchParentSummary()
  await after(0)
  wantSummary()
  await after(0)
  expect(reviews).toHaveLength(1)
  // Another piece of homework changes the text of the review. The request before it found the text
  // unchanged, and the count stayed at one.
  stored.push(makeAssignment(DAY, { id: 'b' }))
  wantSummary()
  await after(0)
  expect(reviews).toHaveLength(2)
})

it('tells what the pupil looked at last', async () => {
  const [homework] = stored as [Assignment]
  homework.board = { knowledgeMap: '- 勾股定理' }
  const log: OpEntry[] = []
  // What is noted lands in the log that `opLog` answers, so the next summary can differ by it.
  const opAppend = async (entry: OpInput) => (log.push({ id: 'o', at: 0, ...entry }), true as const)
  fakeBridge({ ...members(), opLog: async () => log, opAppend })
  stop = watchParentSummary()
  await after(0)
  told()
  noteOperation({ action: 'nav.tab', detail: '思维导图', assignment: homework })
  await after(20_000)
  // Still nothing completed: the look at the tab alone made the day worth telling again.
  expect(told()).toEqual([`${DAY} 0`])
})

it('tells the last news of an evening on the next day, first and once', async () => {
  stop = watchParentSummary()
  await after(0)
  told()
  finish()
  const usage = vi.fn(async () => ({ summary: {} }) as never)
  fakeBridge({ ...members(), tokenQuery: usage })
  // Comes before the 20 seconds are over, so the finished homework has not been told yet.
  await restart(`${NEXT}T07:00`)
  expect(told()).toEqual([`${DAY} 1`, `${NEXT} 0`])
  const [from, to] = [`${DAY}T00:00`, `${NEXT}T00:00`].map((time) => new Date(time).getTime())
  // The usage is asked for the evening's own day, from its midnight to the last millisecond before
  // the next, not for the day of the restart.
  expect(usage).toHaveBeenCalledWith({ fromTs: from, toTs: to! - 1, pageSize: 1 })
  await restart(`${NEXT}T08:00`)
  // The evening is settled and not repeated, while a start tells the current day again.
  expect(told()).toEqual([`${NEXT} 0`])
})

it('tells every ten minutes how long a running session lasts', async () => {
  const startedAt = Date.now()
  const [homework] = stored as [Assignment]
  homework.companion = { mode: 'silent', startedAt, plannedMinutes: null, shots: [], asks: [] }
  useCompanionSession.setState({ assignmentId: homework.id })
  stop = watchParentSummary()
  await after(0)
  told()
  for (let minutes = 1; minutes <= 30; minutes++) {
    // Reports the session as still running once a minute; 30 such minutes give three summaries,
    // one for every ten.
    seeSession(startedAt, Date.now())
    await after(60_000)
  }
  expect(told()).toHaveLength(3)
  useCompanionSession.setState({ assignmentId: '' })
  // Twenty minutes would bring two more if the ended session still counted.
  await after(1_200_000)
  expect(told()).toEqual([])
})

it('tells on the next day how long a session lasted that ended with the computer', async () => {
  const older = makeAssignment('2026-03-02', { id: 'older' })
  stored.push(older)
  useDay.setState({ heads: stored })
  stop = watchParentSummary()
  await after(0)
  useCompanionSession.setState({ assignmentId: older.id })
  markParentSummaryDirty(older.id)
  await after(60_000)
  told()
  // Ends without a further mark. The homework is of 2 March, so its day is told on its own, before
  // the current one.
  useCompanionSession.setState({ assignmentId: '' })
  await restart(`${NEXT}T07:00`)
  expect(told()).toEqual(['2026-03-02 0', `${NEXT} 0`])
  await restart(`${NEXT}T08:00`)
  expect(told()).toEqual([`${NEXT} 0`])
})

it('keeps the news of an evening for its own user', async () => {
  stop = watchParentSummary()
  await after(0)
  finish()
  told()
  users = ['u2', 'u1']
  await restart(`${NEXT}T07:00`)
  // The news belongs to `u1` and waits. The new day has no homework, and with two users an empty
  // day is not sent, so it is missing below as well.
  expect(told()).toEqual([])
  users = ['u1', 'u2']
  await restart(`${NEXT}T08:00`)
  expect(told()).toEqual([`${DAY} 1`])
})

it('counts what is finished after midnight for the evening, and tells the new day', async () => {
  vi.setSystemTime(new Date(`${DAY}T23:58`))
  // It leaves the week at midnight.
  stored.push(makeAssignment('2026-02-27'))
  stop = watchParentSummary()
  await after(0)
  told()
  expect(reviews).toHaveLength(1)
  // Three minutes from 23:58 lead to 00:01. The seven days up to 5 March begin on 27 February,
  // those up to 6 March on the 28th, which changes the review.
  await after(180_000)
  // Equal to the day before, and yet news.
  expect(told()).toEqual([`${NEXT} 0`])
  expect(reviews).toHaveLength(2)
  finish()
  await after(20_000)
  // Finished at 00:01, yet told under the day that the homework is dated.
  expect(told()).toEqual([`${DAY} 1`])
})

it('tries again five minutes after a failure', async () => {
  accepts = false
  stop = watchParentSummary()
  await after(0)
  expect(told()).toEqual([`${DAY} 0`])
  accepts = true
  // The service would accept by now, so a missing summary can only come from the failed reading.
  fakeBridge({ ...members(), listAssignments: () => Promise.reject(new Error('locked')) })
  await after(300_000)
  // A day that can't be read is no empty one.
  expect(told()).toEqual([])
  fakeBridge(members())
  await after(300_000)
  expect(told()).toEqual([`${DAY} 0`])
  // Two more waits of five minutes pass: after a success nothing is tried again.
  await after(600_000)
  expect(told()).toEqual([])
})

it('sends no empty day or week where it would wipe that of another user', async () => {
  // A month old, so that both the day and the week are empty although the user has homework.
  stored = [makeAssignment('2026-02-05')]
  users = ['u1', 'u2']
  stop = watchParentSummary()
  await after(0)
  wantSummary()
  await after(0)
  expect([told(), reviews]).toEqual([[], []])
})

it('tells a parent who has just been bound everything, once', async () => {
  stop = watchParentSummary()
  await after(0)
  expect([told().length, reviews.length]).toEqual([1, 1])
  for (const sendings of [1, 0]) {
    // A new but equal list on each pass: whether a parent is new goes by name and time of binding,
    // not by the object.
    parents = [{ who: '妈妈', createdAt: 1 }]
    parentsChanged()
    await after(0)
    // `splice(1)` leaves the first review in the record and counts those after it; the check after
    // the restart relies on that one remaining.
    expect([told().length, reviews.splice(1).length]).toEqual([sendings, sendings])
  }
  await restart(`${DAY}T21:00`)
  expect(reviews).toHaveLength(1)
})

it('sends nothing from a computer that is not linked, nor later what happened then', async () => {
  linked = false
  stop = watchParentSummary()
  await after(0)
  finish()
  await after(20_000)
  expect([summaries, reviews, photos]).toEqual([[], [], []])
  linked = true
  await restart(`${NEXT}T07:00`)
  // The evening was finished without a link and is left out for good; only the new day is told.
  expect(told()).toEqual([`${NEXT} 0`])
})

it('sends the weekly review once for each text that was taken', async () => {
  accepts = false
  expect(await syncWeeklyReview()).toBe(false)
  accepts = true
  expect(await syncWeeklyReview()).toBe(true)
  await syncWeeklyReview()
  // One was refused and one taken. The third call has the same text and sends nothing, nor does
  // the empty week below.
  expect(reviews).toHaveLength(2)
  stored = []
  await syncWeeklyReview()
  expect(reviews).toHaveLength(2)
})

it('tells the parents of a renamed subject as of one', async () => {
  // Only the second name is among the subjects of the settings, so both pieces have to be counted
  // under it.
  stored = ['数学', '小学数学'].map((subject) => makeAssignment(DAY, { id: subject, subject }))
  fakeBridge({ ...members(), getSettings: async () => ({ subjects: ['小学数学'] }) as never })
  await syncWeeklyReview()
  expect(reviews.join()).toContain('共登记 2 份作业。小学数学 2 份；')
})

// Each row is a list of arguments, hence the extra brackets: the whole list of users is one
// argument.
it.each([[['u1']], [['u1', 'u2']]])(
  'takes back what may have arrived although its answer was lost (users: %s)',
  async (all) => {
    users = all
    const before = stored
    const change = async (now: Assignment[]) => {
      stored = now
      markParentSummaryDirty()
      await after(20_000)
      // Evaluated from left to right, so the reviews are counted after the sync has ended.
      return [told().length, await syncWeeklyReview(false, all.length > 1), reviews.splice(0).length]
    }
    stop = watchParentSummary()
    await after(0)
    expect([told().length, reviews.splice(0).length]).toEqual([1, 1])
    accepts = false
    expect(await change([...before, makeAssignment(DAY, { id: 'b' })])).toEqual([1, false, 1])
    accepts = true
    // The homework is back to what was last accepted. Comparing with that alone would send
    // nothing, but the refused version may have arrived, so both go out once more, and then no
    // more.
    expect(await change(before)).toEqual([1, true, 1])
    expect(await change(before)).toEqual([0, true, 0])
  },
)

it('empties a day of a shared computer whose only summary was sent without an answer', async () => {
  users = ['u1', 'u2']
  accepts = false
  stop = watchParentSummary()
  await after(0)
  accepts = true
  stored = []
  await after(300_000)
  // The first summary had one unfinished piece and the second none, which reads alike here. The
  // empty one is sent despite two users, since the first may have arrived.
  expect(told()).toEqual([`${DAY} 0`, `${DAY} 0`])
})

/**
 * `after` takes precedence over `before` as soon as it has a photo, as in `photosOf`.
 */
const push = (before: string[], after: string[] = []) => {
  stored = [makeAssignment(DAY, { id: 'a', title: '练习', images: { before, after } })]
  return pushDayPhotos(DAY, ['a'])
}
/**
 * Place, total and name, as in `002/2 6.jpg`; empties the record.
 */
const sent = () => photos.splice(0).map(({ seq, photoTotal, fileName }) => `${seq}/${photoTotal} ${fileName}`)

it('tells what is done later with the homework of another day, on both days after a move', async () => {
  const [early, last, future] = ['2026-02-20', '2026-03-04', '2026-03-09']
  const homework = [early, last, future].map((day, at) => makeAssignment(day, { id: `a${at}`, title: day }))
  stored = homework
  pairedAt = new Date('2026-02-25T12:00').getTime()
  await reloadHeads()
  stop = watchParentSummary()
  await after(0)
  told()

  // A submitted copy with a later `updatedAt`, leaving the original as it was.
  const done = (one: Assignment): Assignment => ({
    ...one,
    studyStatus: 'submitted',
    updatedAt: one.updatedAt + 1,
  })
  stored = homework.map(done)
  // No screen shows them: the window looks by itself.
  await after(60_000 + 20_000)
  // The first piece is older than the pairing of 25 February, and the day of the third has not
  // come yet.
  expect(told()).toEqual([`${last} 1`])
  // Moved from 4 to 3 March: the new day gains the finished piece, and the old one has to be told
  // as empty.
  stored = [done(homework[0]!), { ...done(homework[1]!), date: '2026-03-03' }, done(homework[2]!)]
  await reloadHeads()
  await after(20_000)
  expect(told()).toEqual(['2026-03-03 1', `${last} 0`])
  // Done ahead, and the computer stays off on the day itself.
  await restart('2026-03-10T08:00')
  expect(told()).toEqual([`${future} 1`, '2026-03-10 0'])
})

it('keeps the news for a parent of whom it has not heard yet, and knows the homework of a mistake', async () => {
  const at = (day: string) => new Date(`${day}T12:00`).getTime()
  const old = '2026-03-02'
  stored = [makeAssignment(old)]
  await reloadHeads()
  // A code for another parent was made today, and the computer has started offline.
  pairedAt = at(DAY)
  lastPullAt = 0
  stop = watchParentSummary()
  await after(0)
  // The id of a mistake contains that of its homework, which leads to 2 March.
  markParentSummaryDirty(`wrongmaster:${stored[0]!.id}-x1`)
  await after(20_000)
  // By the pairing time known so far, 2 March is too early to be told. It must be kept all the
  // same, as the parent bound in February shows below.
  expect(told()).toEqual([`${DAY} 0`])
  parents = [{ who: '妈妈', createdAt: at('2026-02-01') }]
  lastPullAt = 1
  parentsChanged()
  await after(0)
  expect(told()).toEqual([`${old} 0`, `${DAY} 0`])
})

it('tells nothing by a clock that is behind the day on which the parents were bound', async () => {
  pairedAt = new Date('2026-02-25T12:00').getTime()
  await restart('2015-01-01T08:00')
  expect([told(), reviews]).toEqual([[], []])
  // The clock is put right while the watcher runs; it notices within a minute, without a restart.
  vi.setSystemTime(new Date(`${DAY}T08:01`))
  await after(60_000)
  expect([told(), reviews.length]).toEqual([[`${DAY} 0`], 1])
})

it('empties a day that it has told itself, also on a shared computer', async () => {
  users = ['u1', 'u2']
  await reloadHeads()
  stop = watchParentSummary()
  await after(0)
  expect(told()).toEqual([`${DAY} 0`])
  stored = []
  await reloadHeads()
  await restart(`${NEXT}T08:00`)
  // Sent although empty and shared, because this computer had told the day before. The new day,
  // never told, stays out.
  expect(told()).toEqual([`${DAY} 0`])
})

it('sends each photo once, all of them again when there are more, and goes on after a refusal', async () => {
  const before = ['5.jpg', '6.jpg']
  // The pushes run in turn, so the second finds the marks of the first and sends nothing.
  await Promise.all([push(before), push(before)])
  expect(sent()).toEqual(['001/2 5.jpg', '002/2 6.jpg'])
  accepts = false
  expect(await push(before, ['7.jpg', '8.jpg'])).toBe(false)
  // One that is refused holds up no other.
  expect(sent()).toEqual(['001/2 7.jpg', '002/2 8.jpg'])
  accepts = true
  await push(before, ['7.jpg', '8.jpg'])
  // The total is part of each mark: `001:7.jpg:2` becomes `001:7.jpg:3`, so the two known photos
  // go out again with the third.
  await push(before, ['7.jpg', '8.jpg', '9.jpg'])
  expect(sent()).toEqual(['001/2 7.jpg', '002/2 8.jpg', '001/3 7.jpg', '002/3 8.jpg', '003/3 9.jpg'])
})

it('knows what it has sent after a clock that was a year ahead for once', async () => {
  await push(['5.jpg'])
  const [today] = stored
  const ahead = '2031-01-01'
  stored = [makeAssignment(ahead, { id: 'b', images: { before: ['6.jpg'], after: [] } })]
  // Marks are dropped by the number of days kept, not by their age. With two days of at most 30
  // none goes, and the mark of 2026 survives one of 2031.
  await pushDayPhotos(ahead, ['b'])
  expect(sent()).toEqual(['001/1 5.jpg', '001/1 6.jpg'])
  stored = [today!]
  await push(['5.jpg'])
  expect(sent()).toEqual([])
})

it('sends a photo again that was away for a while, or whose place another one had', async () => {
  await push(['5.jpg', '6.jpg'])
  // With a total of one, both earlier marks are out of date and removed, so the next push sends
  // both photos again.
  await push(['5.jpg'])
  sent()
  await push(['5.jpg', '6.jpg'])
  expect(sent()).toEqual(['001/2 5.jpg', '002/2 6.jpg'])
  // Here the total stays two: `5.jpg` keeps its mark, and only the second place is sent, once for
  // each change.
  await push(['5.jpg', '7.jpg'])
  await push(['5.jpg', '6.jpg'])
  expect(sent()).toEqual(['002/2 7.jpg', '002/2 6.jpg'])
})

it('sends a photo again that was turned, although the day has not changed', async () => {
  await push(['5.jpg', '6.jpg'])
  stop = watchParentSummary()
  await after(0)
  sent()
  told()
  markImageChanged('6.jpg')
  await after(20_000)
  // The day reads the same, so there is no summary. `5.jpg` has kept its mark and stays where it
  // is.
  expect([told(), sent()]).toEqual([[], ['002/2 6.jpg']])
})

it('sends no photo of homework that was deleted meanwhile', async () => {
  const reading = members().readImage!
  // Deletes the homework while its photo is being read, between the two looks that `pushPhotos`
  // takes at it. The second finds nothing, and the push ends without sending.
  fakeBridge({ ...members(), readImage: (name) => ((stored = []), reading(name)) })
  await push(['5.jpg'])
  expect(sent()).toEqual([])
})

it('makes photos smaller until they fit, and leaves out one that never does', async () => {
  const encoded = fakePixels({ width: 700_000, height: 10 })
  await push([], ['540000.jpg', '540004.jpg'])
  // 540,000 characters are just within the limit and go unchanged. Four more start the steps,
  // where the fake result is as long as the picture is wide: 700,000 and 560,000 are too much,
  // 420,000 fits.
  expect(photos.map(({ dataB64 }) => dataB64.length)).toEqual([540_000, 420_000])
  expect(encoded).toEqual(['700000x10 image/jpeg 0.8', '560000x8 image/jpeg 0.75', '420000x6 image/jpeg 0.7'])

  // Even the last step leaves 2,000,000 × 0.32 = 640,000. The photo is left out, and the next one
  // keeps its place 002.
  fakePixels({ width: 2_000_000, height: 10 })
  photos = []
  await push([], ['540008.jpg', '3.jpg'])
  expect(sent()).toEqual(['002/2 3.jpg'])
})
