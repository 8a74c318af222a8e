// Starts the built application as its user would, and stands in for the user and the system around it.
import { spawn, type ChildProcess } from 'node:child_process'
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { basename, join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Browser, type Page } from 'playwright-core'
import type { Commands } from '../../host/control'
import { build } from '../../scripts/build.mjs'
import { GIVE_BACK } from '../../scripts/setup/memory.mjs'
import { BUILD, ROOT } from '../../scripts/setup/root.mjs'
import { afterwards } from './afterwards'

type Remote = {
  [K in keyof Commands]: (...args: Parameters<Commands[K]>) => Promise<Awaited<ReturnType<Commands[K]>>>
}
export type WindowFacts = Awaited<ReturnType<Remote['windows']>>[number]
type Match = (window: WindowFacts) => boolean

export type LaunchOptions = {
  /** Kept afterwards; without it the application gets a fresh folder that is removed in the end. */
  dataDir?: string
  env?: Record<string, string | undefined>
  /** Switches such as `--lang=zh-CN` reach the browser too. */
  args?: string[]
  /** The built main file; the application itself is brought up to date and started without it. */
  main?: string
  /** Fills the data folder before the application opens it. */
  prepare?: (dataDir: string) => void | Promise<void>
}

/** Long enough for a busy machine; what never comes still fails. */
const PATIENCE = 60_000

/** Answers the first result that is neither empty nor an error; `what` names it when it never comes. */
export async function until<T>(what: string, probe: () => T | Promise<T>): Promise<NonNullable<T>> {
  const end = Date.now() + PATIENCE
  let problem: unknown
  for (;;) {
    try {
      const result = await probe()
      if (result) return result
      problem = undefined
    } catch (error) {
      problem = error
    }
    if (Date.now() > end) throw new Error(`Waited ${PATIENCE} ms in vain for ${what}`, { cause: problem })
    await wait(20)
  }
}

/** One process of the application; a relaunch brings another. */
class Life {
  pid = 0
  #last = 0
  readonly #waiting = new Map<number, { resolve: (value: never) => void; reject: (error: Error) => void }>()

  constructor(
    private readonly socket: Socket,
    greeted: (life: Life) => void,
  ) {
    const lines = createInterface(socket)
    // It passes on what breaks the socket.
    lines.on('error', () => undefined)
    lines.on('line', (line) => {
      const { pid, id, result, error } = JSON.parse(line) as {
        pid?: number
        id: number
        result: never
        error?: string
      }
      if (pid) {
        this.pid = pid
        greeted(this)
        return
      }
      const waiting = this.#waiting.get(id)
      this.#waiting.delete(id)
      if (error === undefined) waiting?.resolve(result)
      else waiting?.reject(new Error(error))
    })
    socket.on('error', () => undefined)
    socket.on('close', () => {
      for (const { reject } of this.#waiting.values()) reject(new Error('The application has ended'))
      this.#waiting.clear()
    })
  }

  leave(): void {
    this.socket.destroy()
  }

  get ended(): boolean {
    return this.socket.destroyed
  }

  ask(name: string, args: unknown[]): Promise<never> {
    if (this.ended) return Promise.reject(new Error('The application has ended'))
    const id = ++this.#last
    this.socket.write(`${JSON.stringify({ id, name, args })}\n`)
    return new Promise((resolve, reject) => this.#waiting.set(id, { resolve, reject }))
  }
}

export class Application {
  readonly dataDir: string
  /** The user's home folder, with documents, pictures and downloads. */
  readonly home: string
  /** Exit code of the first process; null when it was killed. */
  readonly exited: Promise<number | null>
  readonly control: Remote
  #output = ''
  readonly #lives: Life[] = []
  #stopped: Promise<void> | undefined
  #browser: { life: Life; connected: Promise<Browser> } | undefined

  private constructor(
    private readonly folder: string,
    private readonly server: Server,
    private readonly child: ChildProcess,
    dataDir: string,
  ) {
    this.dataDir = dataDir
    this.home = join(folder, 'home')
    this.exited = new Promise((resolve) => child.once('exit', resolve))
    for (const stream of [child.stdout, child.stderr]) {
      stream?.setEncoding('utf8').on('data', (text: string) => (this.#output += text))
    }
    server.on('connection', (socket) => new Life(socket, (life) => this.#lives.push(life)))
    this.control = new Proxy({} as Remote, {
      get:
        (_, name: string) =>
        (...args: unknown[]) =>
          this.#ask(name, args),
    })
  }

  static async start({ dataDir, env, args = [], main, prepare }: LaunchOptions): Promise<Application> {
    const pageServer = env?.DEV_SERVER_URL ?? process.env.DEV_SERVER_URL
    if (!main) await build('host', !pageServer)
    const folder = mkdtempSync(join(tmpdir(), 'app-test-'))
    const home = join(folder, 'home')
    mkdirSync(home)
    const temporary = join(folder, 'tmp')
    mkdirSync(temporary)
    const data = dataDir ?? join(folder, 'data')
    if (prepare) {
      mkdirSync(data, { recursive: true })
      await prepare(data)
    }
    const address =
      process.platform === 'win32' ? `\\\\.\\pipe\\${basename(folder)}` : join(folder, 'control.sock')
    const server = createServer()
    await new Promise<void>((resolve) => server.listen(address, resolve))
    const child = spawn(
      process.execPath,
      [main ?? join(BUILD, 'host/main.cjs'), `--user-data-dir=${data}`, ...args],
      {
        cwd: ROOT,
        stdio: ['ignore', 'pipe', 'pipe'],
        // The developer's own folders stay untouched; Windows has other names for them.
        env: {
          ...GIVE_BACK,
          ...process.env,
          HOME: home,
          USERPROFILE: home,
          TMPDIR: temporary,
          TEMP: temporary,
          TMP: temporary,
          XDG_CONFIG_HOME: undefined,
          APPDATA: undefined,
          HOST_CONTROL: address,
          ...env,
        },
      },
    )
    const app = new Application(folder, server, child, data)
    afterwards(() => app.stop())
    return app
  }

  /** The process that runs now; after a relaunch it may still be on its way. */
  #life(): Promise<Life> {
    return until('the application to answer', () => {
      const life = this.#lives.findLast(({ ended }) => !ended)
      if (life) return life
      throw new Error(`It is not running, and last said:\n${this.#output.slice(-2000)}`)
    })
  }

  async #ask(name: string, args: unknown[]): Promise<never> {
    const life = await this.#life()
    return life.ask(name, args)
  }

  /** Everything that the application has printed. */
  get output(): string {
    return this.#output
  }

  /** Process numbers, one more after each relaunch. */
  get pids(): number[] {
    return this.#lives.map(({ pid }) => pid)
  }

  async #connect(): Promise<Browser> {
    const life = await this.#life()
    if (this.#browser?.life !== life) {
      const address = (await this.control.devTools()) ?? ''
      this.#browser = { life, connected: chromium.connectOverCDP(address) }
    }
    return this.#browser.connected
  }

  /** Waits for a window and answers what is known of it. */
  window(match: Match = () => true): Promise<WindowFacts> {
    return until('a window', async () =>
      (await this.control.windows()).find((window) => window.url && match(window)),
    )
  }

  /**
   * Waits for a window and answers its page, to be driven as in a browser. A development server is waited for behind
   * a start page, which counts only when it is asked for.
   */
  async page(match: Match = ({ url }) => !url.includes('loading.html')): Promise<Page> {
    const { targetId } = await this.window(match)
    const browser = await this.#connect()
    return until('the page of the window', async () => {
      for (const page of browser.contexts().flatMap((context) => context.pages())) {
        if ((await targetOf(page)) !== targetId) continue
        // A dialog that grows while it opens would move what a test is about to press.
        await page.emulateMedia({ reducedMotion: 'reduce' })
        page.setDefaultTimeout(PATIENCE)
        return page
      }
      return undefined
    })
  }

  /** Ends the application as its tray does; answers the exit code. */
  async quit(): Promise<number | null> {
    await this.control.quit().catch(() => undefined)
    return this.exited
  }

  /** Lets go of it, as a test that is killed does. */
  abandon(): void {
    this.child.stdout?.destroy()
    this.child.stderr?.destroy()
    for (const life of this.#lives) life.leave()
  }

  kill(signal: NodeJS.Signals = 'SIGKILL'): void {
    this.child.kill(signal)
  }

  /** Ends what still runs and removes the folders that were made for it. */
  stop(): Promise<void> {
    return (this.#stopped ??= this.#stop())
  }

  async #stop(): Promise<void> {
    const browser = await this.#browser?.connected.catch(() => undefined)
    await browser?.close().catch(() => undefined)
    this.kill()
    for (const life of this.#lives)
      if (!life.ended && life.pid !== this.child.pid) process.kill(life.pid, 'SIGKILL')
    await this.exited
    this.server.close()
    // The browser would notice the end of its application by itself, but go on writing for a second.
    await until('the browser to end', () => {
      const left = processesOf(this.dataDir)
      left.forEach((pid) => process.kill(pid, 'SIGKILL'))
      return left.length === 0
    })
    rmSync(this.folder, { recursive: true, force: true, maxRetries: 10, retryDelay: 50 })
  }
}

/** Every process that was started for a data folder: the application's own and those of its browser. */
export function processesOf(dataDir: string): number[] {
  if (process.platform !== 'linux') return []
  const found = readdirSync('/proc').filter((pid) => {
    try {
      return /^\d+$/.test(pid) && readFileSync(`/proc/${pid}/cmdline`, 'utf8').includes(dataDir)
    } catch {
      return false
    }
  })
  return found.map(Number)
}

const targets = new WeakMap<Page, string>()

async function targetOf(page: Page): Promise<string> {
  const known = targets.get(page)
  if (known) return known
  const session = await page.context().newCDPSession(page)
  const { targetInfo } = await session.send('Target.getTargetInfo')
  await session.detach()
  targets.set(page, targetInfo.targetId)
  return targetInfo.targetId
}

/** Takes a picture for people to look at, in the folder of test results. */
export async function picture(page: Page, name: string): Promise<void> {
  await page.screenshot({ path: join(ROOT, 'test-results', `${name}.png`) })
}

export const launch = (options: LaunchOptions = {}): Promise<Application> => Application.start(options)
