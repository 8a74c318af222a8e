/*
 * Follows the start of a window: which screen the address selects, how the boot screen gives way
 * to a screen or an error, and how job events reach the streamed text of a homework. The last part
 * runs the real startMainWindow on a fake bridge and sends events through the listener that it
 * registered.
 */
import { act } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import type { Job, JobEvent } from '../../common/records/job'
import { contentStreamKeys } from '../assignment/contentStream'
import { fakeBridge } from '../bridge'
import { mount } from '../mount'
import { useJobs } from '../window/jobs'
import { screenFor } from './screenFor'
import { startMainWindow } from './start'

// The rooms fetch their code ahead, which would still be on its way when the test has ended.
vi.mock('./rooms', () => ({ ROOMS: {} }))

// Only the exact value 1 selects a secondary window, and the camera is asked about first, so it
// wins when both are set. An empty history falls back to today just like a missing one.
it.each([
  ['', '主界面', null],
  ['?readonly=true&history=2026-03-05', '主界面', null],
  ['?camwin=1&readonly=1', '摄像头小窗', null],
  ['?readonly=1&history=2026-03-05', '历史只读窗口', '2026-03-05'],
  ['?readonly=1&history=', '历史只读窗口', '2026-12-24'],
  ['?readonly=1', '历史只读窗口', '2026-12-24'],
])('the address "%s" opens %s', async (search, where, date) => {
  // Months count from 0, so this is half past midnight on 24 December, local time. East of
  // Greenwich the UTC date is still the 23rd, which would expose a day taken from UTC. Only Date
  // is faked, leaving real timers for the imports.
  vi.useFakeTimers({ now: new Date(2026, 11, 24, 0, 30), toFake: ['Date'] })
  const screen = await screenFor(search)
  vi.useRealTimers()
  expect(screen.where).toBe(where)
  if (date) expect(screen.initialDate).toBe(date)
})

it('keeps the boot screen until a screen is there, and reports one that cannot be loaded', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  document.body.innerHTML = '<div id="boot"></div><div id="root"></div>'
  let fail!: (error: Error) => void
  const mounted = mount(new Promise((_, reject) => (fail = reject)))
  // While the screen is still loading, the boot screen stays and the error sink is already on.
  expect(document.getElementById('boot')).not.toBeNull()
  expect(window.__errSinkOn).toBe(true)
  await act(async () => {
    fail(new Error('文件不见了'))
    await mounted
  })
  expect(document.getElementById('boot')).toBeNull()
  expect(document.querySelector('[data-act=err-msg]')?.textContent).toBe('文件不见了')
  expect(document.querySelectorAll('#katex-global-css')).toHaveLength(1)
})

it('shows the text of a homework as soon as it is stored, though the analysis goes on', async () => {
  let tell!: (event: JobEvent) => void
  fakeBridge({
    // The job has to be running, since all streams are cleared once no job is active.
    listJobs: async () => [{ id: 'j', targetId: 'a', status: 'running' } as Job],
    jobSnapshot: async () => ({ running: 'j', pending: 0, ids: ['j'] }),
    onJobEvent: (listener) => {
      tell = listener
      return () => {}
    },
  })
  const end = startMainWindow()
  tell({ type: 'job-stream', id: 'j', targetId: 'a', chunk: '好的，以下是照片里的文字：', which: 'before' })
  // A block other than the content reloads the day but leaves the streamed text alone.
  tell({ type: 'job-block', id: 'j', block: 'summary' })
  // The block event carries no target, so the job must be in the list before its stream can be
  // found and cleared.
  await vi.waitFor(() => expect(useJobs.getState().jobs).toHaveLength(1))
  expect(contentStreamKeys()).toEqual(['a|before'])
  tell({ type: 'job-block', id: 'j', block: 'content' })
  await vi.waitFor(() => expect(contentStreamKeys()).toEqual([]))
  end()
  fakeBridge(null)
})
