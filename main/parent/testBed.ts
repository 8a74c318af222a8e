// What the tests of the link to the parents share: the phones behind a stand-in service, Windows' key protection, and
// as many starts of the application as a test needs.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { onTestFinished, vi } from 'vitest'
import { PATIENCE } from '../../test/patience'
import { fakeProtection } from '../../test/services/keyProtection'
import { startParentService } from '../../test/services/parents'
import type { page as Page } from '../testing/testPage'

/** The one that stands behind `electron`, which is made at its first use and outlives every start. */
let shared: typeof Page | undefined
/** Ends the pairing of the last start: its polls would reach the next one's service, and unlink it. */
let endLast = () => {}

export async function openParentBed() {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'parent-'))
  const phones = await startParentService()
  const windows = fakeProtection(dir)
  const logged: string[] = []
  vi.spyOn(console, 'log').mockImplementation((line: string) => void logged.push(line))
  const warned: unknown[][] = []
  vi.spyOn(console, 'warn').mockImplementation((...words) => void warned.push(words))
  vi.stubEnv('PARENT_API_BASE', `${phones.apiBase}/`)
  // Polls come when a test lets the time pass; requests have clocks of their own.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(async () => {
    endLast()
    vi.useRealTimers()
    vi.restoreAllMocks()
    vi.unstubAllEnvs()
    await phones.close()
    // A key that is only now protected may still be put there while this waits for another try.
    await fs.promises.rm(dir, { recursive: true, force: true, maxRetries: 5, retryDelay: 50 })
  })

  /** Everything as a new process finds it. */
  async function start() {
    endLast()
    vi.clearAllTimers()
    vi.resetModules()
    const { app } = await import('electron')
    app.setPath('userData', dir)
    ;(await import('../base/dataRoot')).setDataRoot(path.join(dir, 'users/u1'))
    ;(await import('../settings/secureStore')).resetProtection(windows.machine)
    const page = (shared ??= (await import('../testing/testPage')).page)
    page.events = []
    const { startParentLink } = await import('./poller')
    endLast = (await import('./link')).endLink
    return {
      page,
      events: (name: string) => page.events.filter(([event]) => event === name).map(([, value]) => value),
      startParentLink,
      ...(await import('./pairing')),
      ...(await import('./send')),
      ...(await import('./files')),
      ...(await import('./tell')),
    }
  }

  const at = (name: string) => path.join(dir, name)
  return {
    dir,
    phones,
    windows,
    logged,
    warned,
    start,
    at,
    inbox: (name = '') => at(`users/u1/parent-inbox/${name}`),
    put(name: string, content: string | Uint8Array) {
      fs.mkdirSync(path.dirname(at(name)), { recursive: true })
      fs.writeFileSync(at(name), content)
    },
    /** The paths that the service was asked for since the last look. */
    asked: () => phones.requests.splice(0).map((request) => request.path.replace('/parentapp', '')),
  }
}

export type ParentBed = Awaited<ReturnType<typeof openParentBed>>

/** Lets the poller's clock run. */
export const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)

/** Waits in real time, while the poller's clock stands still. */
export async function until<T>(what: () => T): Promise<NonNullable<T>> {
  const { isSaving } = await import('../base/saves')
  const end = performance.now() + PATIENCE
  while (performance.now() < end) {
    const result = what()
    if (result) return result
    await new Promise((resolve) => setImmediate(resolve))
    // Windows replaces no file while `what` reads it, and the next try comes after a pause.
    if (isSaving()) vi.advanceTimersByTime(1)
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 1)
  }
  throw new Error(`Waited in vain for ${String(what)}`)
}
