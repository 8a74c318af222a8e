// One running application for each data folder. The lock is a listening socket: the system drops it with its owner,
// and a second start uses it to reach the first.
import { execFileSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { mkdirSync, rmdirSync, rmSync, statSync } from 'node:fs'
import { createServer, type Server, type Socket } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

type SecondStart = { argv: string[]; cwd: string; data: unknown }

/** Longer paths don't fit into a socket address. */
const LONGEST = 100
/** A start that was killed while it took over leaves its mark; nobody needs longer than this. */
const TAKEOVER_MS = 10_000

let server: Server | undefined

function addressOf(folder: string): string {
  const hash = createHash('sha256').update(folder).digest('hex').slice(0, 24)
  if (process.platform === 'win32') return `\\\\.\\pipe\\app-${hash}`
  const inside = join(folder, 'instance.sock')
  return inside.length <= LONGEST ? inside : join(tmpdir(), `app-${hash}.sock`)
}

function hear(socket: Socket, secondStart: (start: SecondStart) => void): void {
  let text = ''
  socket.setEncoding('utf8').on('data', (part: string) => (text += part))
  socket.on('error', () => undefined)
  socket.on('end', () => {
    socket.end()
    try {
      secondStart(JSON.parse(text) as SecondStart)
    } catch {
      // Somebody only looked whether we are here.
    }
  })
}

/** Binding happens at once, so the answer is known without waiting. */
function listen(address: string, secondStart: (start: SecondStart) => void): boolean {
  const candidate = createServer({ allowHalfOpen: true }, (socket) => hear(socket, secondStart))
  candidate.on('error', () => undefined)
  candidate.listen(address)
  if (!candidate.listening) return false
  candidate.unref()
  server = candidate
  return true
}

const REACH = `
const socket = require('node:net').connect(process.argv[1], () => socket.end(process.argv[2]))
socket.on('error', () => process.exit(1)).on('close', () => process.exit(0)).resume()
setTimeout(() => process.exit(0), 5000)`

/** Tells the running application of this start. A process of its own does it, because nothing here may wait. */
function reach(address: string, start: SecondStart): boolean {
  try {
    const env = { ...process.env, NODE_OPTIONS: '' }
    execFileSync(process.execPath, ['-e', REACH, address, JSON.stringify(start)], { stdio: 'ignore', env })
    return true
  } catch {
    return false
  }
}

function pause(ms: number): void {
  Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, ms)
}

/** Lets one start at a time clear away what a killed owner left; two would take the lock from each other. */
function alone<T>(mark: string, step: () => T): T {
  for (;;) {
    try {
      mkdirSync(mark)
      break
    } catch {
      const since = statSync(mark, { throwIfNoEntry: false })?.mtimeMs ?? Date.now()
      if (Date.now() - since > TAKEOVER_MS) rmSync(mark, { recursive: true, force: true })
      else pause(20)
    }
  }
  try {
    return step()
  } finally {
    rmdirSync(mark)
  }
}

export function takeLock(folder: string, data: unknown, secondStart: (start: SecondStart) => void): boolean {
  if (server) return true
  mkdirSync(folder, { recursive: true })
  const address = addressOf(folder)
  if (listen(address, secondStart)) return true
  const start = { argv: process.argv, cwd: process.cwd(), data }
  if (process.platform === 'win32') return !reach(address, start) && listen(address, secondStart)
  return alone(`${address}.takeover`, () => {
    if (reach(address, start)) return false
    rmSync(address, { force: true })
    return listen(address, secondStart)
  })
}

export const hasLock = (): boolean => server !== undefined

export function releaseLock(): void {
  server?.close()
  server = undefined
}
