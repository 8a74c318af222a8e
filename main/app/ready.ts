import { app } from 'electron'
import { setDataRoot } from '../base/dataRoot'
import { errorText, logLine } from '../base/log'
import { registerIpc } from '../ipc/registry'
import { ensureUserLayout } from '../users/users'
import { createWindow } from '../windows/mainWindow'
import { createTray } from '../windows/tray'
import type { SelfTests } from './selfTests'

/** Everything that happens between the host's readiness and the open window, in this order. */
export function ready(tests: SelfTests): void {
  openUserFolder()
  registerIpc()
  if (tests.any) return app.quit()
  createWindow()
  createTray()
}

/** Before every other read or write of user data, or older data could no longer move in. */
function openUserFolder(): void {
  try {
    const dir = ensureUserLayout('')
    setDataRoot(dir)
    logLine('boot', `当前用户数据目录：${dir}`)
  } catch (error) {
    console.warn(`[users] 用户布局初始化失败（退回机器根）：${errorText(error)}`)
  }
}
