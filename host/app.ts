// `app`: the life of the application, from its first moment to its exit code.
import { spawn } from 'node:child_process'
import { EventEmitter } from 'node:events'
import { commandLine } from './command-line'
import { startControl } from './control'
import { cancellable } from './events'
import * as identity from './identity'
import { hasLock, releaseLock, takeLock } from './instance-lock'
import { record } from './records'
import { closeBrowser, prepareBrowser, windowEvents, windows } from './windows/registry'

type RelaunchOptions = { args?: string[]; execPath?: string }
type LoginItem = { openAtLogin?: boolean; path?: string; args?: string[] }

class App extends EventEmitter {
  readonly isPackaged = false
  readonly commandLine = commandLine
  readonly getAppPath = identity.getAppPath
  readonly getName = identity.getName
  readonly setName = identity.setName
  readonly getVersion = identity.getVersion
  readonly getPath = identity.getPath
  readonly setPath = identity.setPath
  #ready: Promise<void> | undefined
  #isReady = false
  #quitting = false
  #ending = false
  #relaunches: Required<RelaunchOptions>[] = []
  #loginItem: LoginItem = {}

  get name(): string {
    return identity.getName()
  }
  set name(value: string) {
    identity.setName(value)
  }

  /** Only a process that asks for it becomes the application; in others this module does nothing by itself. */
  #run(): Promise<void> {
    return (this.#ready ??= this.#start())
  }

  async #start(): Promise<void> {
    // Whoever read the output may have gone. Unheard, each failed print would be an error that is printed in turn, for ever.
    for (const output of [process.stdout, process.stderr]) output.on('error', () => undefined)
    // Electron warns where Node would end the process.
    process.on('unhandledRejection', (reason) =>
      console.error('(node) UnhandledPromiseRejectionWarning:', reason),
    )
    process.on('uncaughtException', (error) => {
      if (process.listenerCount('uncaughtException') > 1) return
      console.error('A JavaScript error occurred in the main process\n', error)
    })
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => this.quit())
    windowEvents.on('closed', () => this.#windowClosed())
    windowEvents.on('kept', () => (this.#quitting = false))
    windowEvents.on('lost', (reason) => this.#browserLost(reason))
    startControl(this)
    // After the application's own first steps, like everything that it can wait for.
    await new Promise((resolve) => setImmediate(resolve))
    // A window will follow, and the browser takes longer to start than the application.
    if (hasLock() && !this.#ending) await prepareBrowser()
    if (this.#ending) return new Promise(() => undefined)
    this.#isReady = true
    this.emit('will-finish-launching')
    this.emit('ready', {}, {})
  }

  whenReady = (): Promise<void> => this.#run()
  isReady = (): boolean => this.#isReady

  override on(event: string, listener: (...args: never[]) => void): this {
    if (event === 'ready') void this.#run()
    return super.on(event, listener as (...args: unknown[]) => void)
  }
  override once(event: string, listener: (...args: never[]) => void): this {
    if (event === 'ready') void this.#run()
    return super.once(event, listener as (...args: unknown[]) => void)
  }

  requestSingleInstanceLock(data?: unknown): boolean {
    void this.#run()
    return takeLock(identity.getPath('userData'), data, ({ argv, cwd, data: sent }) => {
      this.emit('second-instance', {}, argv, cwd, sent)
    })
  }
  hasSingleInstanceLock = hasLock
  releaseSingleInstanceLock = releaseLock

  quit(): void {
    if (this.#quitting || this.#ending) return
    const event = cancellable({})
    this.#quitting = true
    this.emit('before-quit', event)
    if (event.defaultPrevented) {
      this.#quitting = false
      return
    }
    if (windows.size === 0) this.#willQuit()
    else for (const window of [...windows]) window.close()
  }

  #willQuit(): void {
    const event = cancellable({})
    this.emit('will-quit', event)
    if (event.defaultPrevented) this.#quitting = false
    else {
      this.#ending = true
      this.#end(0)
    }
  }

  exit(code = 0): void {
    if (this.#ending) return
    this.#ending = true
    for (const window of [...windows]) window.gone()
    this.#end(code)
  }

  #windowClosed(): void {
    if (windows.size > 0 || this.#ending) return
    if (this.#quitting) this.#willQuit()
    else if (!this.emit('window-all-closed')) this.quit()
  }

  /** Without its browser the application could neither be seen nor be closed. */
  #browserLost(reason: string): void {
    if (this.#ending) return
    console.error(reason)
    this.#quitting = true
    this.emit('before-quit', cancellable({}))
    this.exit(1)
  }

  #end(code: number): void {
    this.emit('quit', {}, code)
    void closeBrowser().finally(() => {
      releaseLock()
      for (const { execPath, args } of this.#relaunches) {
        spawn(execPath, args, { detached: true, stdio: 'inherit' }).unref()
      }
      process.exit(code)
    })
  }

  /** Starts the application once more when this one has ended. */
  relaunch({ args = process.argv.slice(1), execPath = process.execPath }: RelaunchOptions = {}): void {
    record('relaunch', { execPath, args })
    this.#relaunches.push({ execPath, args: [...process.execArgv, ...args] })
  }

  /** Kept for the run only: there is no start at login for something that was not installed. */
  setLoginItemSettings(item: LoginItem): void {
    record('login-item', item)
    this.#loginItem = item
  }
  getLoginItemSettings() {
    const openAtLogin = this.#loginItem.openAtLogin ?? false
    const status = openAtLogin ? ('enabled' as const) : ('not-registered' as const)
    return {
      openAtLogin,
      status,
      wasOpenedAtLogin: false,
      executableWillLaunchAtLogin: false,
      launchItems: [],
    }
  }

  getLocale = (): string =>
    commandLine.getSwitchValue('lang') || Intl.DateTimeFormat().resolvedOptions().locale
  setAppUserModelId(_id: string): void {}
  disableHardwareAcceleration(): void {
    commandLine.appendSwitch('disable-gpu')
  }
  focus(): void {
    for (const window of windows) if (window.isVisible()) return window.focus()
  }
}

export const app = new App()
