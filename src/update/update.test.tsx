/*
 * Runs the start-up dialog against a faked bridge, from the check to a failed download. The
 * dialog's module remembers that it has checked, so `start` imports bridge and dialog afresh after
 * each reset, and `at` finds the parts by their `data-act`.
 */
import { act, cleanup, fireEvent, render } from '@testing-library/react'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { VeskoAPI } from '../../common/bridge/tables'
import { fakeBridge } from '../bridge'

const found = {
  currentVersion: '1.0.0',
  latestVersion: '1.1.0',
  hasUpdate: true,
  downloadUrl: null,
  releaseNotes: '修了三处小毛病',
  releaseDate: null,
}

beforeEach(() => vi.resetModules())
afterEach(() => {
  cleanup()
  fakeBridge(null)
})

const at = (name: string) => document.querySelector<HTMLElement>(`[data-act="startup-update-${name}"]`)

/** Each start of the page checks once, so each test loads the modules anew. */
async function start(members: Partial<VeskoAPI>) {
  // After the reset this is another instance than the one imported above. The dialog gets this
  // same new one, so the fake has to be set here, before the first render.
  const door = await import('../bridge')
  door.fakeBridge(members)
  const { StartupUpdateDialog } = await import('./StartupUpdateDialog')
  await act(async () => void render(<StartupUpdateDialog />))
}

it.each([
  ['offline', { ...found, error: '网络没有连上' }],
  ['up to date', { ...found, hasUpdate: false }],
])('says nothing when %s', async (_, answer) => {
  await start({ checkForUpdate: async () => answer })
  expect(at('box')).toBeNull()
})

it('downloads, tells how far, and offers another try after a failure', async () => {
  let report!: (progress: { percent: number }) => void
  let end!: (answer: { ok: false; error: string }) => void
  await start({
    checkForUpdate: async () => found,
    updateDownload: (onProgress) => {
      report = onProgress as typeof report
      return new Promise((resolve) => (end = resolve))
    },
    // `downloadUpdate` asks for both members before it begins, so this one is given although a
    // failed download never reaches it.
    updateInstall: async () => true,
  })
  await act(async () => void fireEvent.click(at('now')!))
  // `downloadUpdate` caps the number at 99, so a report of 100 shows as 99%.
  act(() => report({ percent: 100 }))
  expect(at('progress')?.textContent).toContain('99%')
  expect(at('later')).toBeNull()
  await act(async () => end({ ok: false, error: '' }))
  expect(at('error')?.textContent).toBe('下载更新失败，请稍后再试。')
  expect(at('retry')).not.toBeNull()
})
