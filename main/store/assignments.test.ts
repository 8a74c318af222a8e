/*
 * Checks the assignment store from outside, on a data folder of its own: the tests lay down
 * records or raw JSON files, call the store, and compare its answers with the files and with the
 * tables that refer to homework. Changes are awaited because they wait their turn in a queue;
 * where a mere read sets off a rewrite, the test waits for the pending saves instead. Broken disks
 * are imitated by a folder in place of a file or by a rename that fails.
 */
import fs from 'node:fs'
import { expect, it, test, vi } from 'vitest'
import type { Assignment, AssignmentBoard, AssignmentPatch } from '../../common/records/assignment'
import { loadOpLog } from '../ledgers/opLog'
import {
  getAssignment,
  loadAssignments,
  loadTakenIds,
  patchAssignment,
  removeAssignment,
  upsertAssignment,
} from './assignments'
import { loadAskBagItems } from './askBag'
import { tableSaves } from './saves'
import { assignment, freshDataRoot, job, kbEntry, question, wrongItem } from './fixtures'
import { loadJobs } from './jobs'
import { loadKb, upsertKb } from './knowledge'
import { loadWrongItems } from './wrongItems'

const root = freshDataRoot()
const FILE = 'assignments/index.json'

test('only a new assignment enters the operation log', async () => {
  // The log entry takes its time from createdAt and falls back to updatedAt only without one.
  await upsertAssignment(assignment('a1', { content: '原文', createdAt: Date.now() - 5 }))
  // The same id a second time replaces the record whole, so content disappears, and since a record
  // was there before, nothing is logged.
  const stored = await upsertAssignment(assignment('a1', { title: '改过的标题' }))
  expect(stored.updatedAt).toBeGreaterThan(1)
  expect(loadAssignments()).toEqual([stored])
  expect(stored).not.toHaveProperty('content')
  expect(loadOpLog()).toMatchObject([
    { action: 'assign.create', assignmentId: 'a1', result: 'ok', trigger: 'manual' },
  ])
  await removeAssignment('a1')
  // What is still known of it must not pass for another one's.
  expect(loadTakenIds()).toEqual(['a1'])
})

test('an id is taken as long as anything of its homework is kept, also what an older backup left in place', () => {
  // This is the versioned form of a table file; other tests put bare arrays, which are read as
  // well.
  const file = (data: unknown[]) => ({ v: 1, data })
  root.put(FILE, file([assignment('a20261105-01')]))
  root.put('wrongbook/index.json', file([wrongItem('w', { assignmentId: 'a20261105-02' })]))
  root.put('askbag/index.json', file([question('q', { assignmentId: 'a20261105-03' }), question('r')]))
  root.put('jobs/index.json', file([job('j', { targetId: 'a20261105-04' })]))
  root.put('knowledge/index.json', file([kbEntry('k', { sourceIds: ['a20261105-05'] })]))
  root.put('kb/a20261105-06__map.json', {})
  // Here the id sits in the middle of the file name, with a word directly before it and a suffix
  // behind.
  root.put('kb/wrongmastera20261105-07-1f3__master.json', {})
  root.put('companion/qa.json', { v: 1, entries: [{ id: 'c', text: '问', assignmentId: 'a20261105-08' }] })
  // Indented text puts a space after each colon, so the id must be found in that spelling too.
  root.put('quiz/qa.json', JSON.stringify({ entries: [{ assignmentId: 'a20261105-09' }] }, null, 2))
  root.put('oplog/2026-11.json', [{ id: 'o', at: 1, assignmentId: 'a20261105-10' }])
  // Every source holds a number of its own, so a gap in this list tells which place was
  // overlooked.
  const days = loadTakenIds().map((id) => id.replace('a20261105-', ''))
  expect(days.sort()).toEqual(['01', '02', '03', '04', '05', '06', '07', '08', '09', '10'])
})

test('assignments are listed by day, and all without one', async () => {
  // The three calls start together but are stored in the order of the calls, which the lists below
  // rely on.
  await Promise.all(
    ['05', '06', '05'].map((day, i) => upsertAssignment(assignment(`a${i}`, { date: `2026-11-${day}` }))),
  )
  const ids = (date?: string) => loadAssignments(date).map(({ id }) => id)
  // An empty day is falsy and therefore means all days, while a day without homework gives an
  // empty list.
  expect([ids('2026-11-05'), ids(''), ids(), ids('2026-11-07')]).toEqual([
    ['a0', 'a2'],
    ['a0', 'a1', 'a2'],
    ['a0', 'a1', 'a2'],
    [],
  ])
})

const board: AssignmentBoard = { summary: '小结', missingBlocks: ['讲评报告'], weakPoints: ['通分'] }
// Each row gives the name, the members stored before, the patch, and the members expected on top
// of a plain fixture. Board, photos and flags are spread one level deep, and spreading null adds
// nothing, so null leaves them as they are. Any other member is overwritten, even by undefined,
// which then compares as absent.
it.each<[string, Partial<Assignment>, AssignmentPatch, Partial<Assignment>]>([
  ['flags one by one', { meta: { a: 1, b: 1 } }, { meta: { b: 2 } }, { meta: { a: 1, b: 2 } }],
  [
    'photos by side',
    {},
    { images: { after: ['b.jpg'] } as Assignment['images'] },
    { images: { before: ['a.jpg'], after: ['b.jpg'] } },
  ],
  [
    'a board by members',
    { board },
    { board: { missingBlocks: [] } },
    { board: { ...board, missingBlocks: [] } },
  ],
  [
    'nothing for null',
    { board, meta: { a: 1 } },
    { board: null, images: null, meta: null } as never,
    { board, meta: { a: 1 } },
  ],
  ['no board where there is none', {}, { board: null } as never, {}],
  ['other members whole', { wrongItemIds: ['w1', 'w2'] }, { wrongItemIds: ['w2'] }, { wrongItemIds: ['w2'] }],
  ['a member without a value away', { copyErrors: ['漏字'] }, { copyErrors: undefined }, {}],
  ['neither id nor time', {}, { id: 'a2', updatedAt: 5 }, {}],
])('a patch merges %s', async (_, before, patch, after) => {
  await upsertAssignment(assignment('a1', before))
  const changed = await patchAssignment('a1', patch)
  expect(changed).toEqual({ ...assignment('a1', after), updatedAt: expect.any(Number) as number })
  // The last row tries to set the time to 5; a larger value shows that the store's own stamp wins.
  expect(changed!.updatedAt).toBeGreaterThan(5)
  expect(getAssignment('a1')).toEqual(changed)
})

test('photos and flags always exist after a patch', async () => {
  // The stored row has neither photos nor flags, and even an empty patch must answer with objects
  // for both.
  root.put(FILE, [{ id: 'a1', type: 'paper' }])
  expect(await patchAssignment('a1', {})).toMatchObject({ images: {}, meta: {} })
})

test('a hundred changes at once all count, each made from the one before', async () => {
  await upsertAssignment(assignment('a1', { meta: { count: 0 } }))
  // Odd numbers patch a1 and even ones add a record, 50 of each. The patches are functions because
  // each must see the count as it stands at its turn; objects computed beforehand would all carry
  // 1.
  await Promise.all(
    Array.from({ length: 100 }, (_, i) =>
      i % 2
        ? patchAssignment('a1', ({ meta }) => ({ meta: { count: Number(meta.count) + 1 } }))
        : upsertAssignment(assignment(`b${i}`)),
    ),
  )
  expect(getAssignment('a1')?.meta.count).toBe(50)
  // The 50 added records and a1 itself.
  expect(loadAssignments()).toHaveLength(51)
})

test('a patch that fails or meets no record writes nothing', async () => {
  await upsertAssignment(assignment('a1'))
  // The raw text is kept, so that even a rewrite with nothing but a new time would be noticed.
  const before = root.read(FILE)
  // A string is no record and is refused inside the edit; the next case raises in the patch
  // function itself. An unknown id is no error and answers null.
  await expect(patchAssignment('a1', '标题' as never)).rejects.toThrow('没有保存')
  await expect(patchAssignment('a1', () => JSON.parse('{') as AssignmentPatch)).rejects.toThrow()
  expect(await patchAssignment('gone', { title: '新' })).toBeNull()
  expect(root.read(FILE)).toBe(before)
})

test('nobody changes a stored record through an object that came out of the store or went in', async () => {
  const given = assignment('a1', { meta: { list: [1] }, board: { weakPoints: ['通分'] } })
  // Damages a record at several depths, since a shallow copy would protect the title but still
  // share the photo list, the board and the flags.
  const spoil = (record: Assignment | null | undefined) => {
    record!.title = '坏'
    record!.images.before.push('坏')
    record!.board!.weakPoints!.length = 0
    ;(record!.meta.list as number[])[0] = 0
  }
  const stored = await upsertAssignment(given)
  // Cloned before the damage begins, because the returned record is itself spoiled two lines
  // further on.
  const expected = structuredClone(stored)
  spoil(given)
  spoil(stored)
  spoil(getAssignment('a1'))
  spoil(loadAssignments()[0])
  const patch = { content: '原文', board: { weakPoints: ['通分'] } }
  // The function gets a copy, so what it does to its argument is lost and only the returned patch
  // counts.
  const changed = await patchAssignment('a1', (current) => {
    spoil(current)
    return patch
  })
  // The patch is emptied after the save; the stored board must still hold its weak point.
  patch.board.weakPoints.length = 0
  expect(changed).toEqual({ ...expected, content: '原文', updatedAt: changed!.updatedAt })
  spoil(changed)
  expect(getAssignment('a1')).toEqual({ ...expected, content: '原文', updatedAt: changed!.updatedAt })
})

test('what earlier versions stored is brought up to date once', async () => {
  // One case per row: a type stored as its label together with a retired board member, a missing
  // type, a type that stays as it is, and photo texts keyed by name. The last has its keys in
  // reverse, and the result must follow the order of the photos, 1.jpg before 2.jpg.
  root.put(FILE, [
    { id: 'a1', type: '预习', board: { summary: '小结', knowledgeMapDetailed: '' } },
    { id: 'a2' },
    { id: 'a3', type: 'recite_2', title: '课文' },
    {
      id: 'a4',
      type: 'paper',
      images: { before: ['1.jpg', '2.jpg'], after: [] },
      transcripts: { '2.jpg': '第二页', '1.jpg': '第一页' },
    },
  ])
  const expected = [
    { id: 'a1', type: 'preview', board: { summary: '小结' } },
    { id: 'a2', type: 'other' },
    { id: 'a3', type: 'recite_2', title: '课文' },
    { id: 'a4', transcripts: { names: ['1.jpg', '2.jpg'], texts: ['第一页', '第二页'] } },
  ]
  expect(loadAssignments()).toMatchObject(expected)
  // The looser comparison above would let the retired member pass, so the board is compared
  // exactly.
  expect(loadAssignments()[0]!.board).toEqual({ summary: '小结' })
  await tableSaves.saved()
  // On disk a2 still has only its id: members filled in for readers are not written back.
  expect(JSON.parse(root.read(FILE))).toMatchObject({
    v: 1,
    data: [expected[0], { id: 'a2' }, ...expected.slice(2)],
  })
  // Once the rows are up to date, another read has nothing to store and must open no file.
  const writes = vi.spyOn(fs.promises, 'open')
  loadAssignments()
  await tableSaves.saved()
  expect(writes).not.toHaveBeenCalled()
})

/** Two assignments with everything that can hang on them. */
function putFamily() {
  // The wrong item, job and entry that name no homework belong to a1 through the fixtures.
  root.put(FILE, [assignment('a1'), assignment('a2')])
  root.put('wrongbook/index.json', [wrongItem('w1'), wrongItem('w2', { assignmentId: 'a2' })])
  root.put('jobs/index.json', [job('j1', { status: 'running' }), job('j2', { targetId: 'a2' })])
  root.put('askbag/index.json', [question('bag1', { assignmentId: 'a1' })])
  root.put('knowledge/index.json', [
    kbEntry('day'),
    kbEntry('week', { sourceIds: ['a1', 'a2', 'a3'] }),
    kbEntry('old', { sourceIds: undefined as never }),
  ])
}

test('other rooms know an assignment by its new name, day and subject', async () => {
  putFamily()
  // Only a day entry whose id is kb- and the assignment's id follows a rename, so the family's own
  // entries would not do.
  await upsertKb(kbEntry('kb-a1', { knowledgeMap: '- 通分' }))
  await patchAssignment('a1', { title: '密度', subject: '物理' })
  // The day changes through a whole upsert and the name through a patch, so both ways of saving
  // have to pass the news on.
  await upsertAssignment({ ...getAssignment('a1')!, date: '2026-11-06' })
  const facts = { subject: '物理', title: '密度', period: '2026-11-06', knowledgeMap: '- 通分' }
  expect(loadKb().find(({ id }) => id === 'kb-a1')).toMatchObject(facts)
  expect(loadWrongItems().map(({ id, subject, date }) => id + subject + date)).toEqual([
    'w1物理2026-11-06',
    'w2数学2026-11-05',
  ])
})

test('an assignment takes its wrong items, jobs and single-source entries with it', async () => {
  putFamily()
  await removeAssignment('a1')
  const ids = (rows: { id: string }[]) => rows.map(({ id }) => id)
  // The question outlives its homework, which keeps the id taken. The entry old has no source
  // list, so the removal does not touch it.
  expect([loadAssignments(), loadWrongItems(), loadJobs(), loadAskBagItems(), loadKb()].map(ids)).toEqual([
    ['a2'],
    ['w2'],
    ['j2'],
    ['bag1'],
    ['week', 'old'],
  ])
  // Only the removed id is filtered out; a3 stays although no such assignment exists.
  expect(loadKb()[0]!.sourceIds).toEqual(['a2', 'a3'])
})

test('an assignment stays whole when one of the other tables cannot be read', async () => {
  putFamily()
  fs.rmSync(root.at('jobs/index.json'))
  // A missing file would count as an empty table, whereas a folder in its place makes reading
  // fail.
  fs.mkdirSync(root.at('jobs/index.json'))
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await expect(removeAssignment('a1')).rejects.toThrow('EISDIR')
  // All four tables are read before the first row is deleted, so the failure comes while
  // everything is still there.
  expect([loadAssignments().length, loadWrongItems().length]).toEqual([2, 2])
})

test('a record that lost members still has what every room counts on, its day too', () => {
  // The day is taken from the id: a20261105-01 gives 2026-11-05, which is how the filter finds the
  // record.
  root.put(FILE, [{ id: 'a20261105-01', title: '分数练习' }])
  const images = { before: [], after: [] }
  expect(loadAssignments('2026-11-05')).toMatchObject([{ title: '分数练习', subject: '', images }])
})

/** A disk that takes the given files no longer. */
function refuse(...files: string[]) {
  const { rename } = fs.promises
  // Fails only the step that moves a written file onto one of the given paths; all others go to
  // the real rename, held from before the spy.
  return vi.spyOn(fs.promises, 'rename').mockImplementation((from, to) => {
    if (!files.some((file) => to === root.at(file))) return rename(from, to)
    return Promise.reject(Object.assign(new Error('EIO: i/o error'), { code: 'EIO' }))
  })
}

test('an assignment that could not be deleted keeps everything', async () => {
  putFamily()
  const shots = [{ name: 'shot.jpg', at: 1 }]
  root.put(FILE, [assignment('a1', { companionShots: shots })])
  root.put('images/shot.jpg', '照片')
  refuse(FILE)
  // The record is still found after the failure, so the error is passed on instead of starting a
  // second round.
  await expect(removeAssignment('a1')).rejects.toThrow('没能写入磁盘')
  await expect(patchAssignment('a1', { companionShots: [] })).rejects.toThrow('没能写入磁盘')
  // Deleting would begin with reading all other records.
  await new Promise((done) => setTimeout(done, 50))
  // Photos are dropped only after the record is stored, so neither the failed removal nor the
  // failed patch may touch this one.
  expect(root.names('images')).toEqual(['shot.jpg'])
  expect([loadAssignments().length, loadWrongItems().length]).toEqual([1, 2])
})

test('what the disk refused to delete after the record itself goes at the second try', async () => {
  putFamily()
  const broken = refuse('wrongbook/index.json')
  const { open } = fs.promises
  // The disk has recovered by the time that the record is looked for.
  vi.spyOn(fs.promises, 'open').mockImplementation((...args) => {
    // The spy also counts renames that it let through, so the refusal ends at the first file
    // opened after the second attempt.
    if (broken.mock.results.length > 1) broken.mockRestore()
    return open(...args)
  })
  // This resolves although the first round failed: the record itself was gone, and removing again
  // only takes what was left behind.
  await removeAssignment('a1')
  expect([loadAssignments(), loadWrongItems(), loadJobs()].flat().map(({ id }) => id)).toEqual([
    'a2',
    'w2',
    'j2',
  ])
})
