/*
 * Runs the store's request handlers without a real window: the mocked binding puts them in a map,
 * and `ask` calls them there by channel name. A fresh data folder with two assignments, two wrong
 * items, one question and two jobs stands ready before each test. The tests look at what a handler
 * answers, what it leaves stored, and whether it announces a change.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { broadcastDataChanged } from '../base/windows'
import { registerStoreChannels } from './channels'
import { assignment, freshDataRoot, job, question, wrongItem } from './fixtures'

/**
 * The mock factories are lifted above the imports, so a plain constant would not be set yet when
 * they run.
 */
const handlers = vi.hoisted(() => new Map<string, (from: unknown, ...args: unknown[]) => unknown>())
vi.mock('../ipc/handle', () => {
  // `set` needs its map as `this`; bound, it takes the channel as key and the handler as value.
  const handle = handlers.set.bind(handlers)
  return { handle, handleRead: handle, handleRecords: handle }
})
vi.mock('../base/windows', () => ({ broadcastDataChanged: vi.fn() }))

const root = freshDataRoot()
const ask = async (channel: string, ...args: unknown[]) => await handlers.get(channel)!(null, ...args)

// Binding once is enough, since the handlers look into the tables only when asked.
registerStoreChannels()
beforeEach(() => {
  vi.mocked(broadcastDataChanged).mockClear()
  vi.spyOn(console, 'log').mockImplementation(() => {})
  root.put('assignments/index.json', [assignment('a1'), assignment('a2', { date: '2026-11-06' })])
  root.put('wrongbook/index.json', [wrongItem('w1', { state: 'mastered' }), wrongItem('w2')])
  root.put('askbag/index.json', [question('b1')])
  root.put('jobs/index.json', [job('j1'), job('j2', { status: 'done' })])
})

test.each<[string, unknown[], string[]]>([
  ['assign:remove', ['a1'], ['wrong']],
  ['wrong:add', [[wrongItem('w3')]], ['wrong']],
  ['wrong:set-state', ['gone', 'open'], ['wrong']],
  ['wrong:set-mastery', ['w1', null], ['wrong']],
  ['wrong:remove', [[]], ['wrong']],
  ['wrong:set-summary', ['w1', '要细心'], []],
  ['askbag:add', [question('b1')], ['askbag']],
  ['askbag:set-state', ['b1', 'mastered'], ['askbag']],
  ['askbag:remove', [null], ['askbag']],
  ['askbag:set-subject', ['b1', '数学'], []],
  ['askbag:update', ['b1', { text: '新' }], []],
])('%s %j announces %j', async (channel, args, kinds) => {
  // An unknown id, an empty list and null are announced too: what counts is that the write ended,
  // not that a row changed.
  await ask(channel, ...args)
  // One call is recorded as [[['wrong']]], which flattens to ['wrong']; a second announcement
  // would show as a second entry.
  expect(vi.mocked(broadcastDataChanged).mock.calls.flat(2)).toEqual(kinds)
})

test('a change that could not be written announces nothing', async () => {
  await expect(ask('wrong:add', [{ question: '没有编号' }])).rejects.toThrow('没有保存')
  expect(broadcastDataChanged).not.toHaveBeenCalled()
})

test('the overview holds the active jobs and the assignments of the day, or all', async () => {
  expect(await ask('idx:overview', '2026-11-06')).toMatchObject({
    dates: [],
    assignments: [{ id: 'a2' }],
    jobs: [{ id: 'j1' }],
  })
  expect(await ask('idx:overview')).toMatchObject({ assignments: [{ id: 'a1' }, { id: 'a2' }] })
})

test('wrong items are found by their ids in any state', async () => {
  expect(await ask('wrong:listByIds', ['w1', 'gone'])).toMatchObject([{ id: 'w1' }])
  // A bare text is not a list, so it finds nothing.
  expect(await ask('wrong:listByIds', 'w1')).toEqual([])
})

test('only the members of a draft are stored, and anything else clears it', async () => {
  await ask('wrong:set-mastery', 'w1', { solve: '解', extra: 1, updatedAt: 5 })
  const stored = async () =>
    ((await ask('wrong:list', { state: 'mastered' })) as { mastery?: unknown }[])[0]!.mastery
  expect(await stored()).toEqual({
    solve: '解',
    knowledge: '',
    drill: '',
    updatedAt: 5,
    stemHash: '',
    ver: 0,
  })
  await ask('wrong:set-mastery', 'w1', '解')
  expect(await stored()).toBeUndefined()
})

test('questions are trimmed and cut on both ways into the bag', async () => {
  // The blank goes before the cut; the other way round only 499 characters would be left.
  const long = ` ${'问'.repeat(600)}`
  const cut = '问'.repeat(500)
  expect(await ask('askbag:add', { id: 'b2', text: long, state: 'open', createdAt: 2 })).toEqual({
    item: { id: 'b2', text: cut, subject: '', source: '', state: 'open', createdAt: 2 },
    dup: false,
  })
  expect(await ask('askbag:update', 'b1', { text: long })).toMatchObject({ text: cut })
  // A text that is no string leaves the stored one alone, while the subject beside it is still
  // taken.
  expect(await ask('askbag:update', 'b1', { text: 5, subject: '数学' })).toMatchObject({
    text: cut,
    subject: '数学',
  })
  expect(await ask('askbag:update', 'gone', { text: '新' })).toBeNull()
})
