/*
 * Checks the pure functions that decide what screens show of an assignment: which photos fit,
 * which job counts, whether its content can be asked about, its heading and the marks of days. The
 * two helpers build an assignment 'a1' and a queued job that targets it, so a table row names just
 * what differs.
 */
import { expect, it, test } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { Job } from '../../common/records/job'
import {
  assignmentHeading,
  capPhotos,
  contentGateState,
  datesWithDoneFlag,
  pickTargetJob,
  sortByCreated,
} from './display'
import { makeAssignment } from './records'

const assignment = (known: Partial<Assignment> = {}): Assignment => ({
  ...makeAssignment('2025-03-05', { id: 'a1' }),
  ...known,
})
const job = (id: string, known: Partial<Job> = {}) =>
  ({
    id,
    kind: 'analyze-assignment',
    targetId: 'a1',
    status: 'queued',
    createdAt: 1,
    updatedAt: 1,
    ...known,
  }) as Job

// The limit is 6, so 4 photos leave room for 2. With 9 there the difference is -3, which has to be
// raised to 0: slice(0, -3) would still let two of the five through.
test.each([
  [4, 2],
  [6, 0],
  [9, 0],
])('beside %i photos %i of 5 new ones fit', (there, fit) => {
  const added = ['1', '2', '3', '4', '5']
  expect(capPhotos(Array<string>(there).fill('x'), added)).toEqual(added.slice(0, fit))
})

// Running beats queued and queued beats ended, whatever the times say; times decide within a
// group, the smallest createdAt among the queued and the largest updatedAt among the ended.
test.each([
  ['the queued before the failed one', [job('f', { status: 'failed', updatedAt: 9 }), job('q')], 'q'],
  ['the running before an older queued one', [job('q'), job('r', { status: 'running', createdAt: 5 })], 'r'],
  ['the one that waits longest', [job('late', { createdAt: 5 }), job('early')], 'early'],
  ['the last that ended', [job('a', { status: 'done' }), job('b', { status: 'failed', updatedAt: 2 })], 'b'],
  ['none of another assignment', [job('x', { targetId: 'a2' })], undefined],
])('shows %s', (_, jobs, id) => expect(pickTargetJob(assignment(), jobs)?.id).toBe(id))

const photos = { images: { before: ['p.jpg'], after: [] } }
/**
 * An active job that remakes another pane does not rewrite the content, so it must not make the
 * gate say 'running'.
 */
const regen = job('j', { meta: { regenPane: 'map' } })

// The gate goes by content, photos, the flag and the jobs, not by analysisStatus: a record left at
// 'pending' or 'running' without a job that reads its photos gives 'empty'. Existing text gives
// way to 'running' while such a job is active.
test.each<[string, Partial<Assignment>, Job[], string]>([
  ['recognised', { ...photos, contentRecognized: true, content: '1.' }, [regen], 'ok'],
  ['registered by text, still empty', {}, [], 'ok'],
  ['from before the flag', { ...photos, content: '1.' }, [], 'ok'],
  ['being recognised anew', { ...photos, contentRecognized: false, content: '1.' }, [job('j')], 'running'],
  ['failed', { ...photos, contentRecognized: false, analysisStatus: 'failed' }, [], 'empty'],
  [
    'typed after that',
    { ...photos, contentRecognized: false, analysisStatus: 'failed', content: '1.' },
    [],
    'ok',
  ],
  ['cancelled, so still "pending"', { ...photos, analysisStatus: 'pending' }, [], 'empty'],
  ['without content while practice is made', { ...photos, analysisStatus: 'running' }, [regen], 'empty'],
])('content gate: %s', (_, known, jobs, state) =>
  expect(contentGateState(assignment(known), jobs)).toBe(state),
)

// The subject is put in front unless the title already begins with it. For '八年级化学 练习' the grade is
// stripped before comparing, which leaves '化学 练习'. With both empty, the label of the type remains.
test.each([
  ['数学', '数学周测', '数学周测'],
  ['语文', ' 第3课 ', '语文-第3课'],
  ['化学', '八年级化学 练习', '八年级化学 练习'],
  ['', '周测', '周测'],
  ['英语', '', '英语'],
  ['', '', '背诵'],
])('subject "%s" and title "%s" give the heading %s', (subject, title, heading) =>
  expect(assignmentHeading({ subject, title, type: 'recite' })).toBe(heading),
)

it('orders by creation and marks the days', () => {
  const list = [
    assignment({ id: 'b', createdAt: 2, studyStatus: 'submitted' }),
    assignment({ id: 'c', createdAt: 1, studyStatus: 'summarized' }),
    assignment({ id: 'a', createdAt: 2, studyStatus: 'todo' }),
    { ...assignment({ studyStatus: 'submitted' }), date: '2025-03-06' },
  ]
  // 'a' and 'b' share createdAt 2, so the id breaks the tie and the order does not depend on the
  // input.
  expect(sortByCreated(list.slice(0, 3)).map(({ id }) => id)).toEqual(['c', 'a', 'b'])
  expect(datesWithDoneFlag(list)).toEqual([
    { date: '2025-03-06', allDone: true },
    { date: '2025-03-05', allDone: false },
  ])
})
