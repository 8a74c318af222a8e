/*
 * Follows one refused import from start to end and compares the page's guard, the pause in saving
 * and the open boxes before and after. The fake bridge hands its resolver and progress listener to
 * the test, which so decides when each step happens.
 */
import { expect, test } from 'vitest'
import type { ImportReply } from '../../common/records/shell'
import { fakeBridge } from '../bridge'
import { isSavingPaused } from '../window/savingPause'
import { useOverlays } from '../window/overlays'
import { importBackup } from './importing'

test('the page stays and stores nothing while a backup comes in, and goes on when that was refused', async () => {
  let answer = (_: ImportReply) => {}
  let progress = (_: number) => {}
  fakeBridge({
    importData: () => new Promise((resolve) => (answer = resolve)),
    onDataProgress: (heard) => {
      progress = heard
      return () => {}
    },
  })
  const boxes = () => useOverlays.getState().list.map(({ id }) => id)
  // dispatchEvent gives false once a listener has prevented a cancelable event, so true here means
  // that the page is being held.
  const stays = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const outcome = importBackup('/usb')
  expect([stays(), isSavingPaused()]).toEqual([true, true])
  const box = boxes()
  expect(box).toHaveLength(1)
  progress(47)
  // A new box would fade in again.
  expect(boxes()).toEqual(box)
  answer({ ok: false, message: '磁盘空间不够' })
  expect(await outcome).toBe('磁盘空间不够')
  expect([stays(), isSavingPaused(), boxes()]).toEqual([false, false, []])
  fakeBridge(null)
})
