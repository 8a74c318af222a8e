import { expect, test } from 'vitest'
import type { ImportReply } from '../../common/records/shell'
import { fakeBridge } from '../bridge'
import { isSavingPaused } from '../window/savingPause'
import { importBackup } from './importing'

test('the page stays and stores nothing while a backup comes in, and goes on when that was refused', async () => {
  let answer = (_: ImportReply) => {}
  fakeBridge({
    importData: () => new Promise((resolve) => (answer = resolve)),
    onDataProgress: () => () => {},
  })
  const stays = () => !window.dispatchEvent(new Event('beforeunload', { cancelable: true }))
  const outcome = importBackup('/usb')
  expect([stays(), isSavingPaused()]).toEqual([true, true])
  answer({ ok: false, message: '磁盘空间不够' })
  expect(await outcome).toBe('磁盘空间不够')
  expect([stays(), isSavingPaused()]).toEqual([false, false])
  fakeBridge(null)
})
