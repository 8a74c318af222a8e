import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { markPagesStale } from '../base/staleness'
import { setDataRoot } from '../base/dataRoot'
import { claimWindow } from '../base/windows'
import { handle } from '../ipc/handle'
import { registerConversationChannels } from './channels'

/** Electron as far as a request from a page needs it. */
const electron = vi.hoisted(() => {
  const handlers = new Map<string, (event: unknown, ...args: unknown[]) => unknown>()
  const bind = (channel: string, handler: (event: unknown, ...args: unknown[]) => unknown) =>
    void handlers.set(channel, handler)
  const navigated: (() => void)[] = []
  const frame = {}
  const webContents = { mainFrame: frame, once: (_event: string, then: () => void) => navigated.push(then) }
  const window = { webContents, isDestroyed: () => false }
  return {
    handlers,
    frame,
    window,
    reload: () => navigated.splice(0).forEach((then) => then()),
    module: {
      app: { getPath: () => '/nowhere' },
      ipcMain: { handle: bind, on: bind },
      BrowserWindow: { getAllWindows: () => [window], fromWebContents: () => window },
    },
  }
})
vi.mock('electron', () => electron.module)
claimWindow(electron.window as never, 'main')
registerConversationChannels()

async function ask(channel: string, ...args: unknown[]): Promise<unknown> {
  const event = { sender: electron.window.webContents, senderFrame: electron.frame, returnValue: undefined }
  const answer = electron.handlers.get(channel)!(event, ...args)
  return event.returnValue ?? (await answer)
}

let dir: string
let logged: string[]
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'channels-'))
  setDataRoot(dir)
  logged = []
  vi.spyOn(console, 'log').mockImplementation(
    (line: string) => void logged.push(line.replace(/^\[.*?\] /, '')),
  )
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

const chat = (text: string) => ({ id: 'c1', date: '2026-01-02', messages: [{ id: 'm', role: 'ai', text }] })
const stored = () =>
  JSON.parse(fs.readFileSync(path.join(dir, 'chat/session.json'), 'utf8')) as ReturnType<typeof chat>

test('a looping reply is cut when the main chat is read, and the file waits for the next save', async () => {
  expect(await ask('mainchat:load')).toBeNull()
  expect(logged).toEqual([`[store] 主对话不存在（首次运行，路径=${path.join(dir, 'chat/session.json')}）`])
  const line = '这一步先把两边同时乘以最小公倍数再移项合并同类项然后系数化为一'
  const looping = ['开头', ...Array<string>(8).fill(line)].join('\n')
  expect(await ask('mainchat:save', chat(looping))).toBe(true)
  expect(await ask('mainchat:load')).toMatchObject({ messages: [{ text: `开头\n${line}`, looped: true }] })
  expect(logged).toContain('[store] 主对话载入自愈：1 条回复里的尾部重复已裁掉（共 7 行）')
  expect(stored().messages[0]!.text).toBe(looping)
})

test('a save that fails is logged and never shown as an error', async () => {
  fs.writeFileSync(path.join(dir, 'chat'), 'a file where the folder belongs')
  fs.writeFileSync(path.join(dir, 'conversations'), '')
  expect(await ask('mainchat:save', chat('答'))).toBe(false)
  expect(await ask('mainchat:save-sync', chat('答'))).toBe(true)
  expect(await ask('conv:save', chat('答'))).toBe(false)
  expect(await ask('conv:save-sync', chat('答'))).toBe(true)
  await vi.waitFor(() => expect(logged).toHaveLength(4))
  expect(logged.map((line) => line.split('：')[0])).toEqual([
    '[store] 主对话写入失败',
    '[store] 退出前主对话写入失败',
    '[store] 存档写入失败',
    '[store] 退出前存档写入失败',
  ])
})

test('a page from before an import can’t save its old chat over the imported one', async () => {
  await ask('mainchat:save', chat('备份里的'))
  markPagesStale()
  expect(await ask('mainchat:save', chat('旧页面的'))).toBe(false)
  expect(await ask('mainchat:save-sync', chat('旧页面的'))).toBe(true)
  expect(stored()).toMatchObject(chat('备份里的'))
  electron.reload()
  expect(await ask('mainchat:save-sync', chat('新页面的'))).toBe(true)
  expect(stored()).toMatchObject(chat('新页面的'))
})

test('a request that meets a full disk or a file that can’t be written says so in words, now or later', async () => {
  const full = Object.assign(new Error('ENOSPC: no space left on device'), { code: 'ENOSPC' })
  handle('user:list', () => {
    throw full
  })
  await expect(ask('user:list')).rejects.toThrow(/^磁盘空间不够了[^A-Z]*$/)
  handle('user:list', () => Promise.reject(full))
  await expect(ask('user:list')).rejects.toThrow(/^磁盘空间不够了[^A-Z]*$/)
  handle('user:list', () => void fs.writeFileSync(os.tmpdir(), '') as never)
  await expect(ask('user:list')).rejects.toThrow(/^电脑上的文件没能读写[^A-Z]*$/)
})
