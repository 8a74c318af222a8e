import path from 'node:path'
import { app, protocol } from 'electron'
import { selfTests } from './selfTests'

// When the terminal that started it is closed, nobody reads what is printed. Unheard, that would be an error dialog.
for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined)

// The order matters: the name decides the data folder, and everything below may ask for that folder.
if (app.isPackaged) {
  app.setName('Pelomi')
  // The installer's shortcuts carry it too; a pinned one would otherwise get a second button in the taskbar.
  app.setAppUserModelId('app.pelomi.desktop')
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
if (tests.any || app.requestSingleInstanceLock()) {
  // The build makes a file of its own of it, which is read while the browser starts.
  void app.whenReady().then(async () => (await import('./start')).start(tests))
} else {
  app.quit()
}
