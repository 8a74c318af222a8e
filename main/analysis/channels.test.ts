import { beforeEach, expect, test, vi } from 'vitest'
import type { Job } from '../../common/records/job'
import { registerJobChannels } from './channels'
import { registerJobs } from '../jobs/kinds'
import { openTestBed } from '../jobs/testBed'

const handlers: Record<string, (...args: unknown[]) => Promise<Job>> = {}
vi.mock('../ipc/handle', () => {
  const handle = (channel: string, handler: (typeof handlers)[string]) => void (handlers[channel] = handler)
  return { handle, handleRead: handle, handleRecords: handle }
})
vi.mock('electron', async (original) => ({
  ...(await original<object>()),
  BrowserWindow: { getAllWindows: () => [] },
}))

beforeEach(async () => {
  await openTestBed()
  registerJobChannels()
  const nothing = () => Promise.resolve()
  registerJobs({ 'analyze-assignment': nothing, 'grade-assignment': nothing, tutor: nothing })
})

test.each<[string, unknown[], Job['kind'], number, Job['meta']]>([
  ['job:analyze', [3], 'analyze-assignment', 4, undefined],
  ['job:analyze', [null, true, false, null], 'analyze-assignment', 1, { force: true }],
  [
    'job:analyze',
    [0, false, true, true],
    'analyze-assignment',
    1,
    { contentOnly: true, preserveContent: true },
  ],
  ['job:regen-pane', ['map', null], 'analyze-assignment', 2, { regenPane: 'map' }],
  [
    'job:regen-pane',
    ['preview', { brief: true }],
    'analyze-assignment',
    2,
    { regenPane: 'preview', regenItems: { brief: true } },
  ],
  ['job:practice', ['map'], 'analyze-assignment', 1, { practicePane: 'map' }],
  ['job:grade', [], 'grade-assignment', 1, undefined],
  ['job:grade', [3, true], 'grade-assignment', 4, { force: true }],
  ['job:tutor', ['lesson', 'deep'], 'tutor', 1, { pane: 'lesson', mode: 'deep' }],
])('%s with %j stores one job', async (channel, args, kind, total, meta) => {
  const job = await handlers[channel]!(null, 'a', ...args)
  expect(job).toMatchObject({ kind, targetId: 'a', status: 'queued', progress: { done: 0, total } })
  expect(job.meta).toEqual(meta)
})
