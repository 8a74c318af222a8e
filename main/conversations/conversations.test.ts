import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { ChatMessage, ConversationFile, KbSession } from '../../common/records/conversation'
import { todayStr } from '../../common/time/date'
import { setDataRoot } from '../base/dataRoot'
import {
  listAllKbSessions,
  listKbSessionsOf,
  loadKbSession,
  removeKbSessionsOf,
  saveKbSession,
} from './boardSessions'
import {
  clearConversation,
  fileByDay,
  listConversationDates,
  loadConversation,
  purgeOldConversations,
  saveConversation,
} from './days'
import { migrateLegacyConversation } from './legacy'
import { clearChatConversation, loadChatConversation, saveChatConversation } from './mainChat'
import { loadReportSession, saveReportSession } from './reportSession'

let dir: string
const at = (...parts: string[]) => path.join(dir, ...parts)
const put = (name: string, content: unknown) => {
  fs.mkdirSync(path.dirname(at(name)), { recursive: true })
  fs.writeFileSync(at(name), typeof content === 'string' ? content : JSON.stringify(content))
}
const get = (name: string) => JSON.parse(fs.readFileSync(at(name), 'utf8')) as Record<string, unknown>
const asideOf = (name: string) =>
  fs.readdirSync(path.dirname(at(name))).filter((n) => n.startsWith(`${path.basename(name)}.corrupt-`))
const asideText = (name: string) =>
  fs.readFileSync(at(path.dirname(name), asideOf(name)[0] ?? 'none'), 'utf8')

const message = (text: string, more: Partial<ChatMessage> = {}): ChatMessage => ({
  id: text,
  role: 'user',
  text,
  ...more,
})
const conversation = (date: string, ...texts: string[]): ConversationFile => ({
  id: 'c1',
  date,
  title: '题目',
  createdAt: 1,
  updatedAt: 2,
  messages: texts.map((text) => message(text)),
})

/** Lets reading fail the way a locked file does; renaming it fails too, as on Windows. */
function lock(name: string): () => void {
  const busy = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' })
  const guard = <T extends (...args: never[]) => unknown>(original: T) =>
    ((...args: never[]) => {
      if (String(args[0]) === at(name) || String(args[1]) === at(name)) throw busy
      return original(...args)
    }) as unknown as T
  const spies = [
    vi.spyOn(fs, 'readFileSync').mockImplementation(guard(fs.readFileSync)),
    vi.spyOn(fs, 'renameSync').mockImplementation(guard(fs.renameSync)),
  ]
  return () => spies.forEach((spy) => spy.mockRestore())
}

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'conversations-'))
  setDataRoot(dir)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('a conversation goes to the file of its own day, whole and with its version first', async () => {
  const odd = { ...conversation('2026-01-05', '问'), extra: 1 }
  await saveConversation(odd)
  expect(Object.keys(get('conversations/2026-01-05.json'))).toEqual([
    'v',
    ...['id', 'date', 'title', 'createdAt', 'updatedAt', 'messages'],
  ])
  expect(await loadConversation('2026-01-05')).toEqual(conversation('2026-01-05', '问'))

  await saveConversation(conversation('2026-1-5', '今天的'))
  expect(get(`conversations/${todayStr()}.json`)).toMatchObject({ v: 2, date: todayStr() })
  for (const date of [undefined, '2026-13-01', '../../etc/passwd']) {
    expect((await loadConversation(date)).messages[0]?.text).toBe('今天的')
  }
})

test('a day without a conversation gets an empty one on the disk', async () => {
  const fresh = await loadConversation('2026-02-03')
  expect(fresh).toMatchObject({ date: '2026-02-03', title: '', messages: [] })
  expect(fresh.id).toMatch(/^c[0-9a-z]{8,}$/)
  expect((await loadConversation('2026-02-03')).id).toBe(fresh.id)
  expect((await clearConversation('2026-02-03')).id).not.toBe(fresh.id)
  put('conversations/index.json', [])
  put('conversations/2026-02-40.json', {})
  put('conversations/2026-11-03.json', {})
  expect(listConversationDates()).toEqual(['2026-11-03', '2026-02-03'])
})

test.each([
  ['cut short', '{"v":2,"messages":[{"id":"a","te'],
  ['without a message list', '{"v":2,"messages":{"0":"旧内容"}}'],
  ['empty', ''],
])('a day file %s is kept aside before an empty one takes its place', async (_name, content) => {
  put('conversations/2026-02-03.json', content)
  expect((await loadConversation('2026-02-03')).messages).toEqual([])
  expect(asideText('conversations/2026-02-03.json')).toBe(content)
  expect(get('conversations/2026-02-03.json')).toMatchObject({ messages: [] })
})

test.each([
  ['a sound', JSON.stringify({ v: 2, messages: [message('旧')] })],
  ['a damaged', '{"messages":['],
  ['an odd', '{"messages":1}'],
])('%s day file that is locked is neither replaced nor lost by the next save', async (_name, content) => {
  const name = 'conversations/2026-02-03.json'
  put(name, content)
  const unlock = lock(name)
  const unknowing = conversation('2026-02-03', '新')
  await expect(loadConversation('2026-02-03')).rejects.toThrow('占用')
  await expect(saveConversation(unknowing)).rejects.toThrow('占用')
  unlock()
  expect(fs.readFileSync(at(name), 'utf8')).toBe(content)

  // A page that was refused saves what it began without knowing the old messages.
  await saveConversation(unknowing)
  expect(asideText(name)).toBe(content)
  expect((await loadConversation('2026-02-03')).messages).toEqual([message('新')])
})

test('the main chat is absent before its first save, and a damaged one never disappears', async () => {
  put('chat/session.json', { messages: [null, { id: 7, role: 'user', text: 12 }] })
  expect(loadChatConversation()?.messages).toEqual([{ id: '7', role: 'user', text: '12' }])
  fs.rmSync(at('chat'), { recursive: true })
  expect(loadChatConversation()).toBeNull()
  expect(fs.existsSync(at('chat'))).toBe(false)
  put('chat/session.json', '{"messages":[{"text":"很久以前')
  expect(loadChatConversation()).toBeNull()
  expect(asideText('chat/session.json')).toContain('很久以前')

  put('chat/session.json', '{"messages":"没有列表"}')
  expect(loadChatConversation()).toBeNull()
  await saveChatConversation(conversation('2026-01-01', '问'))
  expect(asideOf('chat/session.json')).toHaveLength(2)
  expect(loadChatConversation()?.messages).toHaveLength(1)
  expect((await clearChatConversation()).messages).toEqual([])
  expect(loadChatConversation()).toMatchObject({ date: todayStr(), messages: [] })
})

test('what was said in a window that never saw the earlier messages comes behind them', async () => {
  await saveChatConversation({ ...conversation('2026-01-05', '早', '在吗'), id: 'first' })
  const since = { ...conversation('2026-01-05', '在吗', '刚说的'), updatedAt: 9 }
  await saveChatConversation({ ...since, behindStored: true })
  expect(loadChatConversation()).toMatchObject({ id: 'first', updatedAt: 9 })
  expect(loadChatConversation()!.messages.map(({ text }) => text)).toEqual(['早', '在吗', '刚说的'])
  expect(get('chat/session.json')).not.toHaveProperty('behindStored')
})

test('what grows too old for the main chat stands with its days, once, and never with one that goes at once', async () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 9, 9), toFake: ['Date'] })
  const said = (text: string, ...day: [number, number, number]) =>
    message(text, { at: +new Date(...day, 18) })
  await saveConversation(conversation('2026-03-04', '早先'))
  const old = [
    said('钟还没校准', 2015, 0, 1),
    said('周三', 2026, 2, 4),
    said('又停在 2015', 2015, 0, 1),
    said('周四', 2026, 2, 5),
  ]
  await fileByDay(old)
  await fileByDay(old)
  const of = async (day: string) => (await loadConversation(day)).messages.map(({ text }) => text)
  expect(await of('2026-03-04')).toEqual(['早先', '钟还没校准', '周三'])
  expect(await of('2026-03-05')).toEqual(['又停在 2015', '周四'])
  vi.useRealTimers()
})

test('purging goes back to the same day, running over at short months', () => {
  for (const day of ['2026-03-02', '2026-03-03', '2026-02-31', '2026-08-31'])
    put(`conversations/${day}.json`, {})
  put('conversations/index.json', [])
  put('conversations/2026-01-01.json.corrupt-1', '')
  vi.useFakeTimers({ now: new Date(2026, 7, 31, 9) })
  // The log knows of no work for years, so the clock may be wrong.
  put('oplog/2020-01.json', [])
  expect(purgeOldConversations()).toBe(0)
  fs.rmSync(at('oplog'), { recursive: true })
  expect(purgeOldConversations()).toBe(2)
  expect(fs.readdirSync(at('conversations')).sort()).toEqual([
    '2026-01-01.json.corrupt-1',
    '2026-03-03.json',
    '2026-08-31.json',
    'index.json',
  ])
})

test('the oldest single file becomes the file of its day, never over one that exists', async () => {
  const last = new Date(2026, 0, 9, 23).getTime()
  const legacy = { messages: [message('旧', { at: 1 }), message('末', { at: last })] }
  put('conversations/current.json', { messages: [] })
  await migrateLegacyConversation()
  expect(fs.existsSync(at('conversations/current.json'))).toBe(true)

  put('conversations/current.json', legacy)
  await migrateLegacyConversation()
  expect(get('conversations/2026-01-09.json').messages).toEqual(legacy.messages)
  // The archived files carry the time in their names.
  vi.useFakeTimers({ now: Date.now() + 1000 })
  put('conversations/current.json', { ...legacy, messages: [message('另一份', { at: last })] })
  await migrateLegacyConversation()
  expect(get('conversations/2026-01-09.json').messages).toEqual(legacy.messages)
  expect(fs.readdirSync(at('conversations')).filter((name) => name.includes('.migrated-'))).toHaveLength(2)
  expect(fs.existsSync(at('conversations/current.json'))).toBe(false)
})

const board = (assignmentId: string, block: string, updatedAt = 5): KbSession => ({
  id: `${assignmentId}${block}`,
  assignmentId,
  block,
  title: '',
  createdAt: 1,
  updatedAt,
  messages: [message('问')],
})

test('the dialogues of an assignment’s board are listed and removed without touching another’s', async () => {
  const all = [board('a1', 'map', 5), board('a1', 'lesson', 9), board('a12', 'map'), board('a1__b', 'map')]
  for (const one of all) await saveKbSession(one)
  expect(loadKbSession('a1', 'map')).toMatchObject(board('a1', 'map'))
  put('kb/a1__broken.json', '{')
  expect(listKbSessionsOf('a1')).toEqual([
    { block: 'lesson', messageCount: 1, updatedAt: 9 },
    { block: 'map', messageCount: 1, updatedAt: 5 },
  ])
  expect(await listAllKbSessions()).toHaveLength(4)
  expect(removeKbSessionsOf('a1')).toBe(3)
  const others = ['a12__map.json', 'a1__b__map.json']
  expect(fs.readdirSync(at('kb')).sort()).toEqual(others)
  // An answer that comes after the deletion.
  await saveKbSession(board('a1', 'map'))
  expect(fs.readdirSync(at('kb')).sort()).toEqual(others)
})

test('talks about wrong questions go with their homework, and come back with it', async () => {
  const [own, other] = ['wrongmaster:a5-01-x1', 'wrongmaster:a5-01-2-x1'].map((id) => board(id, 'lesson'))
  for (const talk of [own!, other!]) await saveKbSession(talk)
  expect(removeKbSessionsOf('a5-01')).toBe(1)
  await saveKbSession(own!)
  expect(await listAllKbSessions()).toEqual([other])
  put('assignments/index.json', JSON.stringify([{ id: 'a5-01' }]))
  await saveKbSession(own!)
  expect(await listAllKbSessions()).toHaveLength(2)
})

test('the same week of two subjects has a dialogue of its own in each', async () => {
  const weeks = ['数学', '物理', 'all'].map((subject) => `kbweek:${subject}:2026-03-02`)
  for (const [at, week] of weeks.entries()) await saveKbSession({ ...board(week, 'map', 5), title: `${at}` })
  expect(weeks.map((week) => loadKbSession(week, 'map')?.title)).toEqual(['0', '1', '2'])
  for (const week of weeks) {
    expect(listKbSessionsOf(week)).toEqual([{ block: 'map', messageCount: 1, updatedAt: 5 }])
  }
})

test('ids can’t lead out of the folder', async () => {
  await saveKbSession(board('a1/../x', 'm/p'))
  await saveKbSession(board('../..', '..'))
  expect(fs.readdirSync(at('kb')).sort()).toEqual(['a1x__mp.json', 'unknown__unknown.json'])
  expect(loadKbSession('../..', '..')?.assignmentId).toBe('../..')
  expect(removeKbSessionsOf('../..')).toBe(0)
  expect(listKbSessionsOf('..')).toEqual([])
})

test('the report dialogue is one file for the whole history', async () => {
  expect(loadReportSession()).toBeNull()
  const session = { id: 'report', createdAt: 1, updatedAt: 2, messages: [message('问')] }
  await saveReportSession({ ...session, id: 'x' })
  expect(loadReportSession()).toEqual(session)
  expect(get('report/ask.json').v).toBe(2)
})

test('the same page of two subjects keeps two dialogues, and an older file is taken over by its owner', async () => {
  const old = { ...board('askbag:数学', 'bag'), title: '旧的' }
  put('kb/askbag__bag.json', JSON.stringify(old))
  expect(loadKbSession('askbag:语文', 'bag')).toBeNull()
  await saveKbSession({ ...board('askbag:语文', 'bag'), title: '语文' })
  expect(loadKbSession('askbag:数学', 'bag')?.title).toBe('旧的')
  expect(loadKbSession('askbag:语文', 'bag')?.title).toBe('语文')
  expect(removeKbSessionsOf('askbag:语文')).toBe(1)
  expect(loadKbSession('askbag:数学', 'bag')?.title).toBe('旧的')
})
