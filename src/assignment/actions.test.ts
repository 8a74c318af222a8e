/*
 * Runs the real operations on homework (saving, patching, photos, recognition, checks, stars,
 * deletion) against a bridge that lives in memory. A test puts records into `stored`, calls an
 * operation, and then reads what was stored, what the queue was asked for in `calls`, and what the
 * pupil was told by toast or overlay. Tests of slow or failing disks spread `world` and replace
 * single methods of it. All of them share the module's variables and the window's stores, so these
 * are reset before each test.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { isOwnText, textMark } from '../../common/assignment/ownText'
import type { VeskoAPI } from '../../common/bridge/tables'
import { todayStr } from '../../common/time/date'
import type { Assignment, AutoExecConfig } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import { useJobs } from '../window/jobs'
import { useOverlays } from '../window/overlays'
import { useToast } from '../window/toast'
import { fakeBridge } from '../bridge'
import { reloadDay, selectDay, useDay } from './day'
import { settleStars, spinReward, useStars } from './stars'
import { applyAssignmentPatch, revertDone } from './actions'
import { deleteAssignment, markAssignmentDone } from './done'
import { addCapturedPhotos, removeAssignmentPhoto } from './photos'
import { makeAssignment } from './records'
import { recognizeAfterNewPhotos, regeneratePane } from './requests'
import { createAssignmentsFromGroups, saveAssignment } from './save'

const DAY = '2026-03-05'
const toast = () => useToast.getState().text
/**
 * Waits for a timer, which runs only after the promise callbacks that are already due. Work that
 * is started without being awaited, such as settleStars after a patch, has gone as far as it can
 * without a timer of its own.
 */
const settled = () => new Promise((resolve) => setTimeout(resolve))

/**
 * The methods of `world` read these variables at each call, so a test or beforeEach may put a new
 * map or list in their place.
 */
let stored: Map<string, Assignment>
let jobs: Job[]
const calls: string[] = []
/**
 * Counts on through all tests, so no two jobs share an id; expectations match only the letter
 * before the number.
 */
let made = 0

const job = (meta: Job['meta'], createdAt = Date.now()): Job => ({
  id: `j${++made}`,
  kind: 'analyze-assignment',
  targetId: 'a20260305-01',
  status: 'queued',
  progress: { done: 0, total: 1, label: '' },
  createdAt,
  updatedAt: createdAt,
  meta,
})

/** A store, and a queue that answers the pending job instead of a second one. */
const world: Partial<VeskoAPI> = {
  // Without a date it answers the records of all days.
  listAssignments: async (date) => [...stored.values()].filter((one) => !date || one.date === date),
  listAssignmentHeads: async () => [...stored.values()],
  listAssignmentIds: async () => [...stored.keys()],
  getAssignment: async (id) => stored.get(id) ?? null,
  upsertAssignment: async (record) => {
    stored.set(record.id, record)
    return record
  },
  // Answers null for a record that is gone, which applyAssignmentPatch turns into GONE. The merge
  // is shallow: a patch with `images` replaces both photo lists.
  patchAssignment: async (id, patch) => {
    const before = stored.get(id)
    if (!before) return null
    const after = { ...before, ...patch } as Assignment
    stored.set(id, after)
    return after
  },
  removeAssignment: async (id) => void stored.delete(id),
  removeKbSessions: async () => calls.push('forget talks'),
  listWrongItems: async () => [],
  listJobs: async () => jobs,
  jobSnapshot: async () => ({ running: null, pending: 0, ids: [] }),
  // The flags are logged as force, contentOnly, preserve, with an absent one as false. ‹analyze x
  // 6 false true false› thus asks for the content only, of six photos.
  analyzeAssignment: async (id, count, force, contentOnly, preserve) => {
    calls.push(`analyze ${id} ${count} ${!!force} ${!!contentOnly} ${!!preserve}`)
    if (!jobs[0]) jobs = [job(contentOnly ? { contentOnly: true } : undefined)]
    return jobs[0]!
  },
  // Unlike the two methods around it, this leaves its job out of `jobs`, so nobody who lists the
  // jobs sees a check waiting.
  gradeAssignment: async (id, count) => {
    calls.push(`grade ${id} ${count}`)
    return job(undefined)
  },
  regenPane: async (_, pane) => {
    calls.push(`regen ${pane}`)
    if (!jobs[0]) jobs = [job({ regenPane: pane })]
    return jobs[0]!
  },
  cancelJob: async (id) => {
    calls.push(`cancel ${id}`)
    return true
  },
  opAppend: async ({ action }) => {
    calls.push(`log ${action}`)
    return true
  },
}

// `calls` is a constant and is emptied in place, while the map and the job list are made anew.
beforeEach(() => {
  stored = new Map()
  jobs = []
  calls.length = 0
  fakeBridge(world)
  useDay.setState({ date: DAY, assignments: [], selectedId: null })
  useJobs.setState({ jobs: [] })
  useOverlays.setState({ list: [] })
  useToast.setState({ text: null })
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(() => fakeBridge(null))

/**
 * Writes to the map directly, past the bridge, so preparing a record leaves no trace in `calls`.
 * The ids already stored are passed along to keep a second record from taking the first one's.
 */
const keep = (fields: Parameters<typeof makeAssignment>[1] = {}, day = DAY) => {
  const record = makeAssignment(day, { title: '分数练习', ...fields }, [...stored.keys()])
  stored.set(record.id, record)
  return record
}

// The moved record keeps an id made from its old day. A new id must therefore be compared with all
// stored ones, not just with the list of the day on screen.
it('never gives a new assignment the id of one that moved to another day', async () => {
  const moved = keep()
  await applyAssignmentPatch(moved.id, { date: '2026-03-06' })
  expect(useDay.getState().date).toBe('2026-03-06')
  useDay.setState({ date: DAY })
  const draft = {
    subject: '语文',
    type: 'copy',
    title: '抄写',
    description: '',
    images: { before: [], after: [] },
  }
  expect((await saveAssignment(draft))?.title).toBe('抄写')
  // With an id used twice, the second title would have replaced the first in the map and stood
  // here alone.
  expect([...stored.values()].map(({ title }) => title)).toEqual(['分数练习', '抄写'])
  // The pupil goes on with what he has just registered.
  const again = await saveAssignment({ ...draft, title: '再抄一遍' })
  expect([again?.title, useDay.getState().selectedId]).toEqual(['再抄一遍', again?.id])
})

it('drops the list of a day that the pupil has left', async () => {
  keep({ title: '旧的一天' })
  // The executor runs at once, so `answer` is set before anything can call it.
  let answer!: () => void
  const late = new Promise<void>((resolve) => (answer = resolve))
  fakeBridge({
    ...world,
    // Only the first day's list is held back; the other day's answer arrives before it.
    listAssignments: async (date) => {
      if (date === DAY) await late
      return world.listAssignments!(date)
    },
  })
  const old = reloadDay()
  selectDay('2026-03-06')
  await settled()
  answer()
  await old
  // The new day has no homework. A late answer that was still taken would show ‹旧的一天› here.
  expect(useDay.getState().assignments).toEqual([])
})

// An empty list and an absent one differ: [] means that no photo was covered and leads to a check,
// undefined leads to none.
it.each([
  ['covers all answers', ['1.jpg', '2.jpg'], 0],
  ['leaves one out', ['1.jpg'], 1],
  ['was never finished', [], 1],
  ['is of an earlier version', undefined, 0],
])('has homework checked when it is handed in, unless a report %s', async (_, lecturePhotos, checks) => {
  const board = { lectureReport: '<h2>第 1 题</h2>', lecturePhotos }
  await markAssignmentDone(keep({ board, images: { before: [], after: ['1.jpg', '2.jpg'] } }))
  expect(calls.filter((call) => call.startsWith('grade'))).toHaveLength(checks)
})

it('says so when the assignment to change is gone, and logs only what was done', async () => {
  const gone = makeAssignment(DAY)
  expect(await applyAssignmentPatch('a1', { title: 'x' })).toBe(false)
  expect(toast()).toBe('这份作业已经不在了（可能已被删除）。')
  // A failed change must end the whole action: neither a log entry nor a check may follow it.
  expect(await markAssignmentDone(gone)).toBe(false)
  expect(calls).toEqual([])
  // Handed in by way of ‹quiz›, the homework is logged but no check is asked for.
  await markAssignmentDone(keep(), 'quiz')
  expect(calls).toEqual(['log assign.done'])
})

it('keeps the stars when the lists can’t be read, and counts them once they can', async () => {
  const rewardSettle = vi.fn()
  const state = { ledger: { version: 1, days: [], spins: [] }, balance: 7 }
  fakeBridge({
    ...world,
    rewardGet: async () => state,
    rewardSettle,
    // One unreadable list is enough to stop the count. A count made without the wrong items could
    // store a wrong number for the day.
    listWrongItems: () => Promise.reject(new Error('读不到')),
  })
  await settleStars({ days: [DAY] })
  expect(rewardSettle).not.toHaveBeenCalled()
  expect(useStars.getState().reward.balance).toBe(7)
  // The day is still owed when the file is free, whatever is counted then.
  fakeBridge({ ...world, rewardGet: async () => state, rewardSettle })
  // No day is named here, yet DAY is settled as well: the failed call before has left it waiting.
  await settleStars()
  // Only the present day may still change.
  expect(rewardSettle.mock.calls.map(([day, , force]) => [day, force])).toEqual([
    [DAY, false],
    [todayStr(), true],
  ])
})

// The calls are compared as a whole, so a further one for DAY, the day on screen, would fail the
// test. Only the present day is settled, and only once something counts as done.
it('counts the stars of what is registered as done, and freezes no day for other homework', async () => {
  const rewardSettle = vi.fn()
  const rewardGet = async () => useStars.getInitialState().reward
  fakeBridge({ ...world, rewardGet, rewardSettle })
  const draft = {
    subject: '数学',
    type: 'paper',
    title: '口算',
    description: '',
    images: { before: [], after: [] },
  }
  await saveAssignment({ ...draft, content: '' })
  await settled()
  expect(rewardSettle).not.toHaveBeenCalled()
  await saveAssignment({ ...draft, content: '', studyStatus: 'submitted', directDone: true })
  await settled()
  expect(rewardSettle.mock.calls).toEqual([[todayStr(), 2, true]])
})

it('lets the first star after a spin fly too', async () => {
  let balance = 12
  // Reads `balance` when it is called, so the test can change the balance between two calls.
  const state = async () => ({ ledger: { version: 1, days: [], spins: [] }, balance })
  const rewardSpin = async () => ({ ok: true, state: await state() })
  fakeBridge({ ...world, rewardGet: state, rewardSettle: state, rewardSpin })
  await settleStars()
  balance = 2
  await spinReward(10, '看电影')
  const { flight } = useStars.getState()
  balance = 3
  await settleStars({ animate: true })
  // The balance went 12, 2, 3. Compared with the 12 from before the spin, 3 is no gain; only if
  // the spin's own result of 2 became the new base does this star fly.
  expect(useStars.getState().flight).toBe(flight + 1)
})

// Five photos are stored and six fit, so of the three new ones only ‹6› gets in. As both lists are
// equal and the homework is done, it joins both, and both a reading and a check are asked for.
it('takes as many photos as fit, in both lists while they are the same', async () => {
  const both = ['1', '2', '3', '4', '5']
  const { id } = keep({ directDone: true, studyStatus: 'submitted', images: { before: both, after: both } })
  // The screen's copy may be older than the stored record.
  await addCapturedPhotos({ ...stored.get(id)!, images: { before: [], after: [] } }, 'before', [
    '6',
    '7',
    '8',
  ])
  expect(stored.get(id)!.images).toEqual({ before: [...both, '6'], after: [...both, '6'] })
  expect(calls).toEqual([`analyze ${id} 6 false true false`, `grade ${id} 6`])
  await removeAssignmentPhoto(stored.get(id)!, 'after', 0)
  expect(stored.get(id)!.images.after).toEqual(['2', '3', '4', '5', '6'])
  // Both removals start from this one copy, [2, 3, 4, 5, 6], where places 1 and 3 hold ‹3› and
  // ‹5›. When the second runs, the stored list is [2, 4, 5, 6] and its place 3 holds ‹6›. The
  // photo must therefore be found by what the caller saw, not by its place in the stored list.
  const seen = stored.get(id)!
  await Promise.all([1, 3].map((at) => removeAssignmentPhoto(seen, 'after', at)))
  expect(stored.get(id)!.images.after).toEqual(['2', '4', '6'])
})

it('takes the pages of the task for answers only while the homework counts as done', async () => {
  const task = ['1', '2', '3', '4', '5', '6']
  const { id } = keep({
    directDone: true,
    studyStatus: 'submitted',
    images: { before: task.slice(0, 5), after: task.slice(0, 5) },
  })
  // Reads the map each time, since every change stores a new object.
  const record = () => stored.get(id)!
  await revertDone(record())
  await addCapturedPhotos(record(), 'before', ['6'])
  await removeAssignmentPhoto(record(), 'before', 0)
  // The added ‹6› went into the task alone, while the removed ‹1› left both lists.
  expect(record().images).toEqual({ before: task.slice(1), after: task.slice(1, 5) })
  expect(calls).toEqual([`analyze ${id} 6 false true false`])

  await addCapturedPhotos(record(), 'after', ['7'])
  await addCapturedPhotos(record(), 'after', ['8'])
  // The first real answer replaces the copied task pages and clears directDone; the second is
  // appended. Hence the checks of one photo and then of two.
  expect(record()).toMatchObject({ directDone: false, images: { before: task.slice(1), after: ['7', '8'] } })
  expect(calls.slice(1)).toEqual([`grade ${id} 1`, `grade ${id} 2`])
})

// The second entry only completes the test's name. The last is the expected toast, with undefined
// where nothing may be said.
it.each<[string, string, boolean, string | undefined]>([
  [
    'paper',
    'is checked',
    true,
    '已开始生成检查结果：逐题详解 + 你的作答对错分析（约一两分钟，出好了在「作后检查」）',
  ],
  ['essay', 'waits for the pupil', false, '照片已交上。需要检查时，到「作后检查」点「手动生成」。'],
  ['reading', 'has nowhere to show a check', true, undefined],
])('handed in, homework of the type %s %s', async (type, _, lectureReport, told) => {
  const { id } = keep({ type, autoExec: { lectureReport } as AutoExecConfig })
  await addCapturedPhotos(stored.get(id)!, 'after', ['1'])
  // Only the toast that announces a check may come with a request for one.
  expect(calls).toEqual(told?.startsWith('已开始') ? [`grade ${id} 1`] : [])
  expect(toast()).toBe(told ?? null)
})

// The note stands in the content as page 2, so it has to go together with the second photo, and so
// does the blank line before it.
it('forgets with a photo the note that it could not be opened', async () => {
  const broken = '【第 2 页】\n（第 2 张照片打不开，删掉或换一张。）'
  const content = `【第 1 页】\n题目\n\n${broken}`
  const { id } = keep({ images: { before: ['1', '2'], after: [] }, content })
  const read = { readText: textMark(content), transcripts: { names: ['1', '2'], texts: ['题目', ''] } }
  stored.set(id, { ...stored.get(id)!, ...read })
  await removeAssignmentPhoto(stored.get(id)!, 'before', 1)
  const { content: left } = stored.get(id)!
  // The shortened text is no longer the one that the mark was taken of, yet it must go on counting
  // as read from photos and not as the pupil's own.
  expect([left, isOwnText(stored.get(id)!)]).toEqual(['【第 1 页】\n题目', false])
})

it('says that what is asked for during other work will follow it', async () => {
  const record = keep({ images: { before: ['1', '2'], after: [] } })
  // A job that waits already, made a second earlier: the fake queue answers with it and adds none,
  // so the caller gets back older work than it asked for.
  jobs = [job({ contentOnly: true }, Date.now() - 1000)]
  await recognizeAfterNewPhotos(record, 2)
  expect(toast()).toContain('一并纳入')
  // The answer is the waiting reading and not a job for ‹map›, and still the request counts as
  // accepted.
  expect(await regeneratePane(record, 'map')).toBe(true)
  expect(toast()).toContain('完成后就会接着生成')
  // With `fast` the same waiting job makes the answer false.
  expect(await regeneratePane(record, 'map', { fast: true })).toBe(false)
})

// The content was typed and has no mark of a reading. A first photo then asks for the full
// analysis, where a further one asks for the content only.
it('makes the knowledge too when the first sheet comes to a homework that was only named', async () => {
  const { id } = keep({ images: { before: ['1'], after: [] }, content: '口算练习第12页' })
  await recognizeAfterNewPhotos(stored.get(id)!, 1)
  expect(calls).toEqual([`analyze ${id} 1 false false false`])
})

// The columns are the type, whether the stored reading was made for reciting, the next type, and
// the readings expected. Only a change into or out of ‹recite› asks for one; from ‹paper› to
// ‹copy› the old text stays valid.
it.each([
  ['paper', undefined, 'recite', 1],
  ['recite', true, 'paper', 1],
  ['paper', undefined, 'copy', 0],
] as const)(
  'reads the photos of a %s anew when it becomes something to learn by heart, or is none any more',
  async (type, recite, next, readings) => {
    const { id } = keep({ images: { before: ['1'], after: [] }, type, content: '课文' })
    const transcripts = { names: ['1'], texts: ['课文'], ...(recite && { recite }) }
    stored.set(id, { ...stored.get(id)!, readText: textMark('课文'), transcripts })
    await applyAssignmentPatch(id, { type: next })
    // applyAssignmentPatch doesn't wait for recognizeForType, so its request may come after the
    // answer.
    await settled()
    expect(calls).toEqual(Array(readings).fill(`analyze ${id} 1 false true false`))

    // What the pupil wrote himself stays.
    calls.length = 0
    stored.set(id, { ...stored.get(id)!, content: '我自己写的' })
    // Changes the type back. In the first two rows this crosses ‹recite› again, and only the
    // pupil's own text prevents another reading.
    await applyAssignmentPatch(id, { type })
    await settled()
    expect(calls).toEqual([])
  },
)

// The first group names eight photos, of which six are kept and two are reported. The second is
// done, so its three go to the answers, and as it is `unread` its description is dropped.
it('makes assignments of sorted photos, six for each at the most', async () => {
  const photos = Array.from({ length: 11 }, (_, at) => `p${at}.jpg`)
  const group = { subject: ' 数学 ', type: 'paper', title: '', description: '' }
  await createAssignmentsFromGroups(
    photos,
    [
      { ...group, imageIndexes: [0, 1, 2, 3, 4, 5, 6, 7], description: '单元练习' },
      { ...group, imageIndexes: [8, 9, 10], isDone: true, description: '请手动填写科目', unread: true },
    ],
    {} as never,
    DAY,
  )
  const [first, second] = [...stored.values()]
  expect([first!.id, second!.id]).toEqual(['a20260305-01', 'a20260305-02'])
  expect([first!.images.before.length, second!.images.after.length]).toEqual([6, 3])
  expect([first!.description, second!.description]).toEqual(['单元练习', ''])
  expect(toast()).toBe('每份作业最多 6 张照片——有 2 张没能收进卡片')
})

it('numbers homework that is registered while earlier homework is still being saved', async () => {
  fakeBridge({
    ...world,
    // The record enters the map only after a pause, so the stored ids alone don't show which ones
    // are already given out.
    upsertAssignment: async (record) => {
      await settled()
      return world.upsertAssignment!(record)
    },
  })
  const group = { subject: '数学', type: 'paper', title: '', description: '' }
  const groups = [0, 1, 2].map((at) => ({ ...group, imageIndexes: [at] }))
  const draft = {
    subject: '语文',
    type: 'copy',
    title: '',
    description: '',
    images: { before: [], after: [] },
  }
  const batch = createAssignmentsFromGroups(['a.jpg', 'b.jpg', 'c.jpg'], groups, {} as never, DAY)
  await Promise.all([batch, saveAssignment(draft), saveAssignment(draft)])
  // Five records remain only if all five ids differ, as an equal id would overwrite. They are
  // sorted because the order of saving doesn't matter here.
  expect([...stored.values()].map(({ subject }) => subject).sort()).toEqual([
    '数学',
    '数学',
    '数学',
    '语文',
    '语文',
  ])
})

it('has photos read though the application ends before a slow disk has them', async () => {
  let end!: (error: Error) => void
  // Never resolves, only rejects: a write that stays open until the test ends it.
  const ended = new Promise<never>((_, reject) => (end = reject))
  fakeBridge({ ...world, upsertAssignment: () => ended, patchAssignment: () => ended })
  const images = { before: ['1'], after: [] }
  const draft = { subject: '数学', type: 'paper', title: '口算', description: '', images }
  const { id } = keep({ images }, '2026-03-06')
  const saving = [
    saveAssignment(draft, { recognizeContentOnly: true }),
    addCapturedPhotos(stored.get(id)!, 'before', ['2']),
  ]
  await settled()
  // Both requests are made while no write has answered. Which of the two comes first is left open,
  // hence the sorting.
  expect(calls.sort()).toEqual([
    'analyze a20260305-01 1 false false false',
    `analyze ${id} 2 false true false`,
  ])
  end(new Error('已经退出'))
  // Fails if either promise rejects, so both operations must deal with the lost write themselves.
  await Promise.all(saving)
})

it('hands all homework of a stack over at once: the application may end before a slow disk has the first', async () => {
  let end!: (error: Error) => void
  const ended = new Promise<never>((_, reject) => (end = reject))
  const handed: string[] = []
  // Notes the id before it returns the open write, so `handed` shows what was passed on and not
  // what was stored.
  fakeBridge({ ...world, upsertAssignment: ({ id }) => (handed.push(id), ended) })
  const group = { subject: '数学', type: 'paper', title: '', description: '' }
  const groups = [0, 1, 2].map((at) => ({ ...group, imageIndexes: [at] }))
  const saving = createAssignmentsFromGroups(['a.jpg', 'b.jpg', 'c.jpg'], groups, {} as never, DAY)
  await settled()
  const ids = ['a20260305-01', 'a20260305-02', 'a20260305-03']
  expect([handed, calls]).toEqual([ids, ids.map((id) => `analyze ${id} 1 false false false`)])
  end(new Error('已经退出'))
  // The answer names the groups that could not be stored, here all three, and a single overlay
  // reports them together.
  expect(await saving).toEqual(groups)
  expect(useOverlays.getState().list).toHaveLength(1)
})

it('has those analysed that were made before one failed', async () => {
  const refuse = () => Promise.reject(new Error('磁盘满了'))
  fakeBridge({
    ...world,
    // The first record enters the map before its call returns. The second call finds a size of 1
    // and is refused, even when it follows at once.
    upsertAssignment: (record) => (stored.size > 0 ? refuse() : world.upsertAssignment!(record)),
    // The queue refuses work on what can't be stored.
    analyzeAssignment: (id, ...how) => (stored.has(id) ? world.analyzeAssignment!(id, ...how) : refuse()),
  })
  const group = { subject: '数学', type: 'paper', title: '', description: '' }
  const groups = [0, 1].map((at) => ({ ...group, imageIndexes: [at] }))
  // Only the failed group comes back; the first is stored and analysed, and must not be offered
  // again.
  expect(await createAssignmentsFromGroups(['a.jpg', 'b.jpg'], groups, {} as never, DAY)).toEqual([groups[1]])
  expect(calls).toEqual(['analyze a20260305-01 1 false false false'])
  expect(useOverlays.getState().list).toHaveLength(1)
})

it('takes work and talks from homework only when it could be deleted', async () => {
  const record = keep()
  // This job's target is the id that the first record of DAY gets, so it belongs to the homework
  // being deleted.
  useJobs.setState({ jobs: [job(undefined)] })
  // Deleting waits for the pupil's consent. The question must be open by the time the call
  // returns, and its onOk is called directly, as nothing is drawn.
  const remove = async () => {
    const deleting = deleteAssignment(record)
    const { element } = useOverlays.getState().list[0]!
    ;(element.props as { onOk: () => void }).onOk()
    await deleting
  }
  fakeBridge({ ...world, removeAssignment: () => Promise.reject(new Error('文件被占用')) })
  await remove()
  expect([calls, stored.size]).toEqual([[], 1])
  // Clears what the failure left open, so that place 0 holds the new question when `remove` runs
  // again.
  useOverlays.setState({ list: [] })
  // The answer was a failure, and yet the record has gone.
  const half = async (id: string) => {
    stored.delete(id)
    throw new Error('没能写入磁盘')
  }
  fakeBridge({ ...world, removeAssignment: half })
  await remove()
  // The record is gone in spite of the error, so this counts as deleted: its job is cancelled
  // first and then its talks are forgotten.
  expect([calls, stored.size]).toEqual([[expect.stringMatching(/^cancel j/), 'forget talks'], 0])
  expect(useOverlays.getState().list).toHaveLength(0)
})

it('gives no stars for flawless work that is about to be checked, neither handed in nor registered as done', async () => {
  const stars: number[] = []
  const rewardGet = async () => useStars.getInitialState().reward
  const rewardSettle = async (_: string, count: number) => {
    stars.push(count)
    return rewardGet()
  }
  // Puts the check into `jobs`, so that whoever counts the stars can see that it is still to come.
  const gradeAssignment: VeskoAPI['gradeAssignment'] = async (targetId) => {
    const check: Job = { ...job(undefined), kind: 'grade-assignment', targetId }
    jobs = [...jobs, check]
    return check
  }
  fakeBridge({ ...world, rewardGet, rewardSettle, gradeAssignment })
  const images = { before: [], after: ['1.jpg'] }
  await markAssignmentDone(keep({ images }))
  await settleStars()
  const registered = { subject: '数学', type: 'paper', title: '口算', description: '', images }
  await saveAssignment({ ...registered, studyStatus: 'submitted' }, { asDone: true })
  // The second record may be stored later than the save returns, so the test waits for it before
  // it looks at the stars.
  await vi.waitFor(() => expect(stored.size).toBe(2))
  await settled()
  // Makes sure that stars were counted at all; with an empty list the next expectation would hold
  // without proving anything.
  expect(stars.length).toBeGreaterThan(2)
  expect(stars.filter(Boolean)).toEqual([])
})
