/*
 * These tests run the stores for wrong items, pupils' questions, jobs, knowledge entries and
 * conversation days against files in a data folder of their own. Most of them change rows through
 * one store function and read them back through its loader, so order and filters are checked along
 * the way. They pin down where the stores differ: some merge a new row into the old one, others
 * replace it whole.
 */
import { beforeEach, expect, it, test, vi } from 'vitest'
import { addAskBagItem, loadAskBagItems, setAskBagItemState, updateAskBagItem } from './askBag'
import { loadDateIndex, rebuildDateIndex, upsertDateEntry } from './conversationDays'
import { assignment, freshDataRoot, job, kbEntry, question, wrongItem } from './fixtures'
import { tableSaves } from './saves'
import { loadJobs, patchJob, pruneDoneJobs, resetStaleJobs } from './jobs'
import { loadKb, upsertKb } from './knowledge'
import { getAssignment } from './assignments'
import {
  addWrongItems,
  loadWrongItems,
  removeWrongItemsAndDetach,
  setWrongItemMastery,
  setWrongItemState,
  setWrongItemSummary,
} from './wrongItems'

const root = freshDataRoot()
const ids = (rows: { id: string }[]) => rows.map(({ id }) => id)
beforeEach(() => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
})

test('a question that is wrong again keeps what the pupil did with it', async () => {
  await addWrongItems([wrongItem('w1', { studentAnswer: '3' })])
  await setWrongItemState('w1', 'mastered')
  await setWrongItemSummary('w1', '')
  // Question and assignment together tell whether a mistake is known. The first two meet w1 in
  // spite of their new ids, the third belongs to a2 and is a row of its own.
  const again = [
    wrongItem('w9', { question: '第w1题', reason: '第二次' }),
    wrongItem('w8', { question: '第w1题', reason: '第三次', knowledgePoint: '通分' }),
    wrongItem('w2', { question: '第w1题', assignmentId: 'a2', createdAt: 2 }),
  ]
  // The caller gets back the very array it passed, not the merged rows.
  expect(await addWrongItems(again)).toBe(again)
  // Of two repetitions the later one wins: 第三次 replaces 第二次, and the old answer '3' is gone. The
  // id, the state and even an empty summary stay.
  expect(loadWrongItems()).toEqual([
    again[2],
    {
      ...wrongItem('w1', { reason: '第三次', knowledgePoint: '通分' }),
      state: 'mastered',
      selfSummary: '',
    },
  ])
  // An empty subject doesn't filter.
  expect(ids(loadWrongItems({ state: 'mastered', subject: '' }))).toEqual(['w1'])
})

test('a mastery draft is replaced whole or removed', async () => {
  await addWrongItems([wrongItem('w1')])
  const draft = { solve: '解', knowledge: '知', drill: '练', updatedAt: 1, stemHash: 'h', ver: 1 }
  await setWrongItemMastery('w1', draft)
  await setWrongItemMastery('w1', { ...draft, solve: '新解' })
  expect(loadWrongItems()[0]!.mastery).toEqual({ ...draft, solve: '新解' })
  // Null takes the draft off, so that the item equals one that never had any.
  await setWrongItemMastery('w1', null)
  expect(loadWrongItems()).toEqual([wrongItem('w1')])
})

test('assignments let go of removed wrong items', async () => {
  root.put('assignments/index.json', [
    assignment('a1', { wrongItemIds: ['w1'] }),
    assignment('a2', { wrongItemIds: ['w2', 'w3'] }),
  ])
  await addWrongItems([wrongItem('w1'), wrongItem('w2'), wrongItem('w3')])
  // The answer counts the different ids asked for, not the rows removed: w1, w2 and gone make 3.
  // The repeated w1 and the empty id don't count.
  expect(await removeWrongItemsAndDetach(['w1', 'w1', '', 'w2', 'gone'])).toBe(3)
  expect(ids(loadWrongItems())).toEqual(['w3'])
  expect(['a1', 'a2'].map((id) => getAssignment(id)!.wrongItemIds)).toEqual([[], ['w3']])
  expect(await removeWrongItemsAndDetach([''])).toBe(0)
})

test('a question that is still open is not added twice, a mastered one may be asked again', async () => {
  await addAskBagItem(question('b1', { text: ' 为什么要通分 ' }))
  // trimEnd has already taken off the wide space, so this text equals that of b1, whose own blanks
  // were trimmed when it was stored.
  expect(await addAskBagItem(question('b2', { text: '为什么要通分　'.trimEnd() }))).toMatchObject({
    item: { id: 'b1', text: '为什么要通分' },
    dup: true,
  })
  await setAskBagItemState('b1', 'mastered')
  // Only open questions are compared, so the mastered b1 doesn't stand in the way.
  expect(await addAskBagItem(question('b3', { text: '为什么要通分' }))).toMatchObject({ dup: false })
  expect(ids(loadAskBagItems())).toEqual(['b1', 'b3'])
})

test('mastered questions are in the order of their mastering, reopened ones in that of their asking', async () => {
  // Only Date is faked, so the timers that the stores may need go on running.
  vi.useFakeTimers({ toFake: ['Date'] })
  for (const n of [1, 2, 3]) await addAskBagItem(question(`b${n}`, { createdAt: n }))
  // Mastered against the order of asking and 10 ms apart, so that the two orders can be told from
  // each other.
  for (const id of ['b3', 'b2', 'b1']) {
    vi.advanceTimersByTime(10)
    await setAskBagItemState(id, 'mastered')
  }
  vi.useRealTimers()
  expect(ids(loadAskBagItems({ state: 'mastered' }))).toEqual(['b3', 'b2', 'b1'])
  for (const id of ['b3', 'b1']) await setAskBagItemState(id, 'open')
  // The reopened ones are as before their mastering and stand by createdAt again. b2 is still
  // mastered and missing here.
  expect(loadAskBagItems({ state: 'open' })).toEqual([question('b1'), question('b3', { createdAt: 3 })])
})

test('an edit of a question touches text and subject only', async () => {
  await addAskBagItem(question('b1'))
  // The cast lets members through that the types forbid. `state` is ignored, and so is a subject
  // that is no text.
  const patch = { text: '新', state: 'mastered', subject: 5 } as never
  expect(await updateAskBagItem('b1', patch)).toEqual(question('b1', { text: '新' }))
  expect(await updateAskBagItem('gone', { text: '新' })).toBeNull()
})

test('jobs left running start again, and ended ones can be cleared away', async () => {
  const running = { done: 2, total: 3, label: '识别中' }
  root.put('jobs/index.json', [
    job('j1', { status: 'running', progress: running }),
    job('j2', { status: 'done' }),
    job('j3', { status: 'failed' }),
    job('j4'),
  ])
  const [first, ...others] = await resetStaleJobs()
  // Only the label changes. The 2 of 3 steps already done stay on record.
  expect(first).toMatchObject({ status: 'queued', progress: { ...running, label: '等待重新开始' } })
  expect(others).toEqual([job('j2', { status: 'done' }), job('j3', { status: 'failed' }), job('j4')])
  // Failed jobs count as ended too, so both j2 and j3 go.
  expect(await pruneDoneJobs()).toBe(2)

  const changed = await patchJob('j4', { progress: { done: 1 } as never, error: undefined })
  // Progress is replaced and not merged: total and label are gone.
  expect(changed!.progress).toEqual({ done: 1 })
  expect(changed!.updatedAt).toBeGreaterThan(1)
  // j2 was cleared away above, and a patch doesn't bring it back.
  expect(await patchJob('j2', { status: 'done' })).toBeNull()
  expect(ids(loadJobs())).toEqual(['j1', 'j4'])
})

test('knowledge entries are replaced whole, and lose what no screen shows any more', async () => {
  root.put('knowledge/index.json', [
    { ...kbEntry('k1'), knowledgeMapDetailed: '' },
    kbEntry('k2', { scope: 'week', createdAt: 2 }),
  ])
  expect(loadKb()).toEqual([kbEntry('k2', { scope: 'week', createdAt: 2 }), kbEntry('k1')])
  // Nobody has changed a row here. Loading alone leads to the write that drops the old member, and
  // the file can be read only after it.
  await tableSaves.saved()
  expect(root.read('knowledge/index.json')).not.toContain('Detailed')
  // An entry without lessonPlan must not inherit the plan of the stored k1.
  const { lessonPlan: _, ...bare } = kbEntry('k1', { title: '新' })
  await upsertKb(bare as never)
  expect(loadKb({ scope: 'day' })).toEqual([bare])
})

test('days written at once all stay on the date bar, newest first', async () => {
  // Twenty different days out of order: i = 0 gives 2026-01-10 and i = 9 gives 2026-01-19.
  const days = Array.from({ length: 20 }, (_, i) => `2026-0${(i % 9) + 1}-${10 + i}`)
  // Each of these has to build on the rows of the one before, or days would be lost.
  await Promise.all(days.map((date) => upsertDateEntry({ date, title: date, messageCount: 1, updatedAt: 1 })))
  // Unlike knowledge entries, days are merged: the count and the time of the first write stay.
  await upsertDateEntry({ date: days[0]!, title: '新' } as never)
  expect(loadDateIndex().map(({ date }) => date)).toEqual([...days].sort().reverse())
  expect(loadDateIndex().at(-1)).toEqual({ date: days[0], title: '新', messageCount: 1, updatedAt: 1 })
})

it('makes the date bar anew from the conversations', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  expect(await rebuildDateIndex()).toEqual([])
  root.put('conversations/2026-11-28.json', { title: '分数', messages: [{}, {}], updatedAt: 7 })
  // A conversation that can't be parsed still keeps its day, with an empty title and zeros.
  root.put('conversations/2026-11-29.json', '{"title":')
  // Neither a copy set aside nor a file that isn't named after a day may become an entry.
  root.put('conversations/2026-11-30.json.corrupt-1', {})
  root.put('conversations/notes.txt', '')
  const expected = [
    { date: '2026-11-29', title: '', messageCount: 0, updatedAt: 0 },
    { date: '2026-11-28', title: '分数', messageCount: 2, updatedAt: 7 },
  ]
  expect(await rebuildDateIndex()).toEqual(expected)
  expect(loadDateIndex()).toEqual(expected)
})
