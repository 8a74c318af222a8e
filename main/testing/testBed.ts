// What the tests of conversations share: a page, a stand-in chat service and a data folder of their own.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { expect, onTestFinished, vi } from 'vitest'
import type { TokenInput } from '../../common/records/ledger'
import type { ModelSlots, SettingsPatch } from '../../common/records/settings'
import { startChatService, type ChatService } from '../../test/services/chat'
import { endDataLife } from '../base/dataLife'
import { setDataRoot } from '../base/dataRoot'
import { whenSaved } from '../base/saves'
import { claimWindow } from '../base/windows'
import { ops, setAbortReason } from '../operations/ops'
import { onUsage } from '../services/usage'
import { invalidateSettingsCache } from '../settings/store'
import { page } from './testPage'

/** Slots that name themselves, so that an assertion shows which one served. */
export const SLOTS: Partial<ModelSlots> = {
  llm: 'llm',
  llmFast: 'fast',
  llmDeep: 'deep',
  llmJudge: 'judge',
  vision: 'vision',
  visionExtract: 'extract',
  visionStem: 'stem',
}

export interface TestBed {
  dir: string
  chat: ChatService
  logged: string[]
  usage: TokenInput[]
  configure(settings: SettingsPatch, models?: Partial<ModelSlots>): void
  /** Stores a file of a format that we don't decode, so that it reaches the service as it is. */
  photo(name: string, content?: string): string
}

export async function openTestBed(): Promise<TestBed> {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'chat-'))
  app.setPath('userData', dir)
  setDataRoot(dir)
  endDataLife()
  claimWindow(page.window as never, 'main')
  page.events = []
  page.open = true
  setAbortReason('')
  const logged: string[] = []
  vi.spyOn(console, 'log').mockImplementation(
    (line: string) => void logged.push(line.replace(/^\[.*?\] /, '')),
  )
  const usage: TokenInput[] = []
  onUsage((entry) => usage.push(entry))
  const chat = await startChatService()
  const configure = (settings: SettingsPatch, models?: Partial<ModelSlots>) => {
    const slots = { ...SLOTS, ...models }
    const stages = { primary: slots, junior: slots, senior: slots }
    const all = { llmBaseUrl: chat.url, llmApiKey: 'key', providerV: 4, modelStages: stages, ...settings }
    fs.writeFileSync(path.join(dir, 'settings.json'), JSON.stringify(all))
    invalidateSettingsCache()
  }
  configure({})
  onTestFinished(async () => {
    ops.abortAll()
    await chat.close()
    vi.restoreAllMocks()
    vi.useRealTimers()
    await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
  })
  const photo = (name: string, content = name) => {
    fs.mkdirSync(path.join(dir, 'images'), { recursive: true })
    fs.writeFileSync(path.join(dir, 'images', name), `BM${content}`)
    return name
  }
  return { dir, chat, logged, usage, configure, photo }
}

export const photoUrl = (content: string): string =>
  `data:image/jpeg;base64,${Buffer.from(`BM${content}`).toString('base64')}`

export const LINE = '这一步先把两边同时乘以最小公倍数再移项合并同类项然后系数化为一'
/** A reply that ends in copies of one line. */
export const looping = (copies: number): string =>
  ['先看题目', ...Array<string>(copies).fill(LINE)].join('\n')

/** Counts the pieces of streamed replies as they arrive; the answer waits for the next one. */
export function watchArrivals(): () => Promise<void> {
  let arrived = 0
  const real = globalThis.fetch
  vi.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
    const response = await real(...request)
    const counted = new TransformStream<Uint8Array, Uint8Array>({
      transform(chunk, out) {
        out.enqueue(chunk)
        arrived++
      },
    })
    return new Response(response.body!.pipeThrough(counted), response)
  })
  return () => {
    const seen = arrived
    return vi.waitFor(() => expect(arrived).toBeGreaterThan(seen), { interval: 5 })
  }
}
