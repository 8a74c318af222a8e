/*
 * Checks the page's side of the bridge with electron mocked. What the API requests lands in
 * `wire.invoked`, and `wire.emit` plays events to the registered listeners. The API is exposed
 * once for all tests, so listeners outlive a test unless it ends them; only the requests and the
 * reply are reset.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { mainTable, type VeskoAPI } from '../../common/bridge/tables'

/**
 * Hoisted because vitest moves the mock's factory above the imports, where an ordinary constant
 * would not exist yet.
 */
const wire = vi.hoisted(() => {
  const listeners = new Map<string, Set<(...args: unknown[]) => void>>()
  return {
    exposed: {} as Record<string, unknown>,
    invoked: [] as unknown[][],
    // Goes through a copy, so a listener may end itself while it is called. The empty object takes
    // the place of the event, which `subscribe` drops.
    emit: (channel: string, ...values: unknown[]) =>
      [...(listeners.get(channel) ?? [])].forEach((listener) => listener({}, ...values)),
    count: (channel: string) => listeners.get(channel)?.size ?? 0,
    on: (channel: string, listener: (...args: unknown[]) => void) =>
      listeners.set(channel, (listeners.get(channel) ?? new Set()).add(listener)),
    off: (channel: string, listener: (...args: unknown[]) => void) =>
      listeners.get(channel)?.delete(listener),
    reply: (): Promise<unknown> => Promise.resolve('ok'),
  }
})

vi.mock('electron', () => ({
  contextBridge: {
    exposeInMainWorld: (name: string, api: unknown) => (wire.exposed[name] = api),
  },
  ipcRenderer: {
    on: wire.on,
    removeListener: wire.off,
    invoke: (...args: unknown[]) => {
      wire.invoked.push(args)
      // Looked up at the time of the call, so that a test can replace the reply.
      return wire.reply()
    },
  },
}))

const { expose } = await import('./expose')
expose('veskoAPI', mainTable)
const api = wire.exposed.veskoAPI as VeskoAPI

beforeEach(() => {
  wire.invoked.length = 0
  wire.reply = () => Promise.resolve('ok')
})

test('arguments travel as the page gave them, except where a member reshapes them', async () => {
  await api.analyzeAssignment('a1')
  // Null is an argument given: it travels as null, where the missing one above becomes 0.
  await api.analyzeAssignment('a1', null)
  await api.gradeAssignment('a1')
  await api.setMarkVerdict('a1', 2, 'ok', null)
  await api.regenPane('a1', 'map')
  await api.tutorAssignment('a1', 'map', 'fast', 5)
  await api.readPhotoText(['p.jpg'], 'yes')
  await api.importData('D:/备份')
  await api.listAssignments()
  // Without a reshaping the number of arguments is kept too, so this sends an undefined that the
  // call above doesn't.
  await api.listAssignments(undefined)
  expect(wire.invoked).toEqual([
    ['job:analyze', 'a1', 0, false, false, false],
    ['job:analyze', 'a1', null, false, false, false],
    ['job:grade', 'a1', 0, false],
    ['homework:verdict', 'a1', 2, 'ok', ''],
    ['job:regen-pane', 'a1', 'map', null],
    ['job:tutor', 'a1', 'map', 'fast'],
    ['analysis:read-photo-text', ['p.jpg'], true],
    ['data:import', { dir: 'D:/备份' }],
    ['assign:list'],
    ['assign:list', undefined],
  ])
})

test('every subscription is one of its own and ends alone', () => {
  const heard = vi.fn()
  const endFirst = api.onChatDelta(heard)
  // The same function again: registered directly it would be held once in the set, but each call
  // wraps it in a new listener.
  api.onChatDelta(heard)
  wire.emit('chat:delta', 'r1', '你好')
  expect(heard.mock.calls).toEqual([
    ['r1', '你好'],
    ['r1', '你好'],
  ])
  endFirst()
  // Ending twice must not take the other subscription along: two calls before, one after, make
  // three.
  endFirst()
  wire.emit('chat:delta', 'r1', '再见')
  expect(heard).toHaveBeenCalledTimes(3)
})

test('a data change without a list of kinds reads as an empty one', () => {
  const heard = vi.fn()
  api.onDataChanged(heard)
  for (const payload of [{ kinds: ['wrong'] }, {}, undefined]) wire.emit('data:changed', payload)
  expect(heard.mock.calls).toEqual([[['wrong']], [[]], [[]]])
})

test('download progress is heard only while the download runs, also when it fails', async () => {
  let fail = (_error: Error) => {}
  // Leaves the download open until the test calls `fail`.
  wire.reply = () => new Promise((_resolve, reject) => (fail = reject))
  const progress = vi.fn()
  const download = api.updateDownload(progress)
  // Heard already, because the subscription is made before the member first awaits anything.
  wire.emit('update:download-progress', { percent: 40 })
  fail(new Error('断网了'))
  await expect(download).rejects.toThrow('断网了')
  expect(progress.mock.calls).toEqual([[{ percent: 40 }]])
  expect(wire.count('update:download-progress')).toBe(0)
})
