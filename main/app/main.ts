import path from 'node:path'
import { app, protocol } from 'electron'
import { errorText, logLine } from '../base/log'
import { beginQuitting } from '../operations/quitting'
import { isSaving, whenSaved } from '../base/saves'
import { getMainWindow, restoreMainWindow } from '../windows/mainWindow'
import { ready } from './ready'
import { selfTests } from './selfTests'

// The order matters: the name decides the data folder, and everything below may ask for that folder.
if (app.isPackaged) {
  app.setName('Pelomi')
  if (path.basename(app.getPath('userData')) !== 'Pelomi') {
    app.setPath('userData', path.join(app.getPath('appData'), 'Pelomi'))
  }
}

// A page that a model wrote may run into a loop without end. In a process of its own it takes nothing along, neither the
// window nor the other pages.
app.commandLine.appendSwitch('enable-features', 'IsolateSandboxedIframes:grouping/per-document')

const privileges = { standard: true, secure: true, supportFetchAPI: true, stream: true }
protocol.registerSchemesAsPrivileged([
  { scheme: 'appimg', privileges },
  { scheme: 'appfile', privileges },
])

const tests = selfTests(process.argv, app.isPackaged)

// A self-test runs to its end even beside an open application, so it does not ask for the lock.
const gotLock = tests.any || app.requestSingleInstanceLock()
if (gotLock) {
  app.on('second-instance', restoreMainWindow)
  app
    .whenReady()
    .then(() => ready(tests))
    .catch(startFailed)
} else {
  app.quit()
}

app.on('before-quit', beginQuitting)
// Whoever closes the window right after a change may still expect it to be stored.
app.on('will-quit', (event) => {
  if (!isSaving()) return
  event.preventDefault()
  void whenSaved(() => app.quit())
})
app.on('window-all-closed', () => {
  if (process.platform !== 'darwin') app.quit()
})

/** An application without a window would keep the lock, and every later start would show nothing either. */
function startFailed(error: unknown): void {
  logLine('boot', `⚠️ 启动没有完成：${errorText(error)}`)
  if (!getMainWindow()) app.exit(1)
}
