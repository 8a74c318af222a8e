// Lets a test that started the application stand in for its user and its system: answer dialogs, click the tray, read
// what the system was asked for. It listens on a socket of the test's own, named by an environment variable.
import { connect } from 'node:net'
import { createInterface } from 'node:readline'
import { answerDialog, scriptDialogs, type Answer } from './dialogs'
import { clickMenu, currentTray } from './menu'
import { recorded } from './records'
import { setDisplay, type Rectangle } from './screen'
import { pretendOpener } from './shell'
import { allowDebugging, currentBrowser } from './windows/registry'
import { BrowserWindow } from './windows/window'

type Life = { quit(): void; exit(code?: number): void }

const windowById = (id: number): BrowserWindow => {
  const window = BrowserWindow.fromId(id)
  if (!window) throw new Error(`There is no window ${id}`)
  return window
}

const commands = (app: Life) => ({
  windows: () =>
    BrowserWindow.getAllWindows().map((window) => ({
      ...window.facts,
      id: window.id,
      targetId: window.targetId,
      url: window.webContents.getURL(),
      focused: window.isFocused(),
      parent: window.getParentWindow()?.id ?? null,
    })),
  /** What a click on the window's close button does. */
  closeWindow: (id: number) => windowById(id).close(),
  showWindow: (id: number) => windowById(id).show(),
  setBounds: (id: number, bounds: Rectangle) => windowById(id).setBounds(bounds),
  /** Runs code in a window's page without a debugger, which would slow its messages down and keep it from sleeping. */
  evaluate: (id: number, code: string) => windowById(id).webContents.executeJavaScript(code),
  calls: () => recorded(),
  answerDialog: (answer: Answer) => answerDialog(answer),
  openerWorks: (works: boolean) => pretendOpener(works),
  tray: () => currentTray()?.describe() ?? null,
  clickTray: () => void currentTray()?.emit('click', {}, {}, {}),
  clickTrayItem: (label: string) => currentTray()?.clickItem(label),
  clickMenu: (label: string) => clickMenu(label),
  setWorkArea: (area: Rectangle) => setDisplay(area),
  devTools: async () => (await currentBrowser())?.devTools,
  quit: () => app.quit(),
  exit: (code: number) => app.exit(code),
})

export type Commands = ReturnType<typeof commands>

export function startControl(app: Life): void {
  const address = process.env.HOST_CONTROL
  if (!address) return
  allowDebugging()
  scriptDialogs()
  const known = commands(app) as Record<string, (...args: never[]) => unknown>
  // A killed test can't end what it started.
  const socket = connect(address)
    .on('error', () => undefined)
    .on('close', () => app.exit(1))
  socket.unref()
  const say = (message: object) => socket.write(`${JSON.stringify(message)}\n`)
  say({ pid: process.pid })
  createInterface(socket).on('line', (line) => {
    const { id, name, args } = JSON.parse(line) as { id: number; name: string; args: never[] }
    Promise.resolve()
      .then(() => known[name]?.(...args))
      .then(
        (result) => say({ id, result }),
        (error: Error) => say({ id, error: error.message }),
      )
  })
}
