// What the tests of jobs share: a data folder, a stand-in chat service and a way to wait for the queue.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { beforeEach, expect, onTestFinished, vi } from 'vitest'
import type { Assignment } from '../../common/records/assignment'
import type { Job, JobEvent } from '../../common/records/job'
import type { SettingsPatch } from '../../common/records/settings'
import { copyFolder } from '../../test/copyFolder'
import { startChatService, type ChatAsk, type ChatService } from '../../test/services/chat'
import { endDataLife } from '../base/dataLife'
import { setDataRoot } from '../base/dataRoot'
import { whenSaved } from '../base/saves'
import { ops } from '../operations/ops'
import { invalidateSettingsCache } from '../settings/store'
import { getAssignment, upsertAssignment } from '../store/assignments'
import { assignment } from '../store/fixtures'
import { loadJobs } from '../store/jobs'
import { clearQueued } from './queue'

export interface TestBed {
  dir: string
  chat: ChatService
  /** Replaces the settings; the chat service and its key are set. */
  configure(settings: SettingsPatch): void
}

export async function openTestBed(): Promise<TestBed> {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'jobs-'))
  app.setPath('userData', dir)
  setDataRoot(dir)
  endDataLife()
  fs.mkdirSync(path.join(dir, 'images'))
  vi.spyOn(console, 'log').mockImplementation(() => {})
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const chat = await startChatService()
  const configure = (settings: SettingsPatch) => {
    const all = { llmBaseUrl: chat.url, llmApiKey: 'key', ...settings }
    fs.writeFileSync(path.join(dir, 'settings.json'), JSON.stringify(all))
    invalidateSettingsCache()
  }
  configure({})
  onTestFinished(async () => {
    await clearQueued()
    ops.abortAll()
    await idle()
    await chat.close()
    vi.restoreAllMocks()
    await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
  })
  return { dir, chat, configure }
}

/** A format that we don't decode, so that the photo reaches the service as it is and `photoOf` tells it apart. */
export function addPhoto(bed: TestBed, name: string, content = name): string {
  fs.writeFileSync(path.join(bed.dir, 'images', name), `BM${content}`)
  return name
}

export const photoOf = ({ images: [url = ''] }: ChatAsk): string =>
  Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')
    .toString()
    .slice(2)

/** Matches the requests that show this photo. */
export const photo = (name: string) => (ask: ChatAsk) => photoOf(ask) === name

export function addAssignment(id: string, members: Partial<Assignment> = {}): Promise<Assignment> {
  const own = { date: '2026-03-10', title: '勾股定理练习', images: { before: [], after: [] } }
  return upsertAssignment(assignment(id, { ...own, ...members }))
}

/** Ends when the check passes. */
export const until = (check: () => void): Promise<void> => vi.waitFor(check, { interval: 5 })

/** Ends when the service has got such a request. */
export const isAsked = (bed: TestBed, match: (ask: ChatAsk) => boolean): Promise<void> =>
  until(() => expect(bed.chat.asks.some(match)).toBe(true))

/** Ends when no job waits or runs. */
export function idle(): Promise<void> {
  return until(() => {
    const left = loadJobs().filter(({ status }) => status === 'queued' || status === 'running')
    if (left.length + ops.analysisSize > 0) throw new Error(`still busy: ${left.length}`)
  })
}

/** Lets a job that is being queued run to its end and answers it as it is then. */
export async function ended(queued: Promise<Job>): Promise<Job> {
  const { id } = await queued
  await idle()
  return loadJobs().find((job) => job.id === id)!
}

/** Copies what a process that was killed now would leave on the disk; answers the new data folder. */
export function copyAsAfterCrash(bed: TestBed): string {
  const after = path.join(bed.dir, 'after-crash')
  for (const folder of ['assignments', 'jobs', 'images']) {
    copyFolder(path.join(bed.dir, folder), path.join(after, folder))
  }
  return after
}

/** Lets the pauses between two attempts pass at once. */
export function skipPauses(): void {
  const real = globalThis.setTimeout
  const soon = (run: () => void, ms?: number, ...args: []) =>
    real(run, [1200, 2400, 4800, 8000].includes(ms ?? 0) ? 1 : ms, ...args)
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(soon as typeof setTimeout)
}

export const boardOf = (id: string) => getAssignment(id)?.board ?? {}

/** Two windows that note the events sent to them, anew for each test of the file, and one that has gone. */
export function fakeWindows() {
  const events: JobEvent[][] = [[], []]
  beforeEach(() => events.forEach((seen) => (seen.length = 0)))
  const windows = [
    ...events.map((seen) => ({
      isDestroyed: () => false,
      webContents: {
        send: (channel: string, event: JobEvent) => channel === 'job:event' && void seen.push(event),
      },
    })),
    {
      isDestroyed: () => true,
      webContents: {
        send: () => {
          throw new Error('Object has been destroyed')
        },
      },
    },
  ]
  /** The captions of all progress so far. */
  const labels = () => events[0]!.flatMap((event) => (event.type === 'job-progress' ? [event.label] : []))
  return { events, windows, labels }
}
