import { app } from 'electron'
import { errorText, logLine } from '../base/log'
import { isSaving } from '../base/saves'
import { beginQuitting, isQuitting } from '../operations/quitting'
import { isUnfolded, whenFolded } from '../store/folding'
import { getMainWindow, restoreMainWindow } from '../windows/mainWindow'
import { ready } from './ready'
import type { SelfTests } from './selfTests'

/** The application from the host's readiness on. */
export function start(tests: SelfTests): void {
  let wanted = false
  app.on('second-instance', () => {
    restoreMainWindow()
    // Started again while the last changes are still on their way to the disk.
    if (!isQuitting() || getMainWindow() || wanted) return
    wanted = true
    app.relaunch()
  })
  app.on('before-quit', beginQuitting)
  // Whoever closes the window right after a change may still expect it to be stored.
  let folded = false
  app.on('will-quit', (event) => {
    if (!isSaving() && (folded || !isUnfolded())) return
    event.preventDefault()
    void whenFolded(() => {
      // A full disk may keep it from being done.
      folded = true
      app.quit()
    })
  })
  app.on('window-all-closed', () => {
    if (process.platform !== 'darwin') app.quit()
  })
  ready(tests).catch((error: unknown) => {
    logLine('boot', `⚠️ 启动没有完成：${errorText(error)}`)
    // An application without a window would keep the lock, and every later start would show nothing either.
    if (!getMainWindow()) app.exit(1)
  })
}
