// Every kind of stored file, held by another program while the page asks for it or changes it.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { app, dialog } from 'electron'
import { afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import { todayStr } from '../../common/time/date'
import { copyFolder } from '../../test/copyFolder'
import { setDataRoot } from '../base/dataRoot'
import { whenSaved } from '../base/saves'
import { claimWindow } from '../base/windows'
import { invalidateSettingsCache } from '../settings/store'
import { assignment, job, question, wrongItem } from '../store/fixtures'
import { page } from '../testing/testPage'
import { registerIpc } from './registry'

// Vitest hoists this above the imports, so that the modules under test get the electron that
// withPage builds around the real one. The factory has to import testPage itself, because the
// import at the top is not there yet when it runs.
vi.mock('electron', async (original) =>
  (await import('../testing/testPage')).withPage(original as () => Promise<unknown>),
)

/** Stands in every file, and must still be there afterwards. */
const WORD = '很久以前'
const user = { id: 'u1', name: WORD, nickname: '小满', createdAt: 1 }
const dialogue = { createdAt: 1, updatedAt: 1, messages: [{ id: 'm1', role: 'user', text: WORD }] }
const today = todayStr()
/**
 * Paths are relative to the userData folder; those under u1 belong to the current user. A string
 * is written as it is, anything else as JSON, which makes one object a whole line of the .jsonl
 * log. The oplog goes by month: when todayStr() gives 2026-01-02, the file is 2026-01.json.
 */
const FILES: Record<string, unknown> = {
  'settings.json': { nickname: WORD, providerV: 4 },
  'users.json': { v: 1, users: [user, { ...user, id: 'u2', nickname: '小川' }], currentUser: 'u1' },
  'install-record.json': { v: 1, records: [{ version: WORD, action: 'install', ts: 1 }] },
  'u1/assignments/index.json': [assignment('a1', { title: WORD })],
  'u1/wrongbook/index.json': [wrongItem('w1', { questionText: WORD })],
  'u1/askbag/index.json': [question('b1', { text: WORD })],
  'u1/jobs/index.json': [job('j1', { status: 'done', error: WORD })],
  'u1/knowledge/index.json': [{ id: 'kb-a1', scope: 'day', title: WORD, sourceIds: ['a1'] }],
  'u1/conversations/index.json': [{ date: '2026-01-02', title: WORD, messageCount: 1, updatedAt: 1 }],
  'u1/conversations/2026-01-02.json': dialogue,
  'u1/chat/session.json': dialogue,
  'u1/report/ask.json': dialogue,
  'u1/kb/a1__map.json': { ...dialogue, assignmentId: 'a1', block: 'map' },
  'u1/companion/qa.json': { v: 2, entries: [{ id: 'q1', text: WORD, at: 1, assignmentId: 'a1' }] },
  'u1/reward/ledger.json': { days: [{ day: today, stars: 9 }], spins: [{ id: 's1', prize: WORD, cost: 1 }] },
  'u1/favorites.json': [{ id: 'f1', name: WORD, code: '# 图' }],
  'u1/token/token-log.jsonl': { id: 't1', ts: Date.now(), kind: 'text', model: WORD },
  [`u1/oplog/${today.slice(0, 7)}.json`]: [{ id: 'o1', at: Date.now(), action: WORD }],
  'u1/parent-inbox/sent.json': { nextId: 2, items: [{ id: 1, fileName: WORD, srcPath: '/nowhere' }] },
  'u1/images/p.jpg': WORD,
}

let dir: string
/** The file that is held, as long as it is. */
let held = ''
/** Others may read it. */
let isShared = false
/** For so long a virus scanner holds each new file that is to take the place of another. */
let scannedMs = 0

beforeAll(registerIpc)
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'busy-files-'))
  app.setPath('userData', dir)
  setDataRoot(path.join(dir, 'u1'))
  invalidateSettingsCache()
  claimWindow(page.window as never, 'main')
  for (const [name, content] of Object.entries(FILES)) {
    fs.mkdirSync(path.dirname(path.join(dir, name)), { recursive: true })
    fs.writeFileSync(path.join(dir, name), typeof content === 'string' ? content : JSON.stringify(content))
  }
  for (const method of ['log', 'warn'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  // A real wait would block the only thread, and no fake timer could end it. Here it returns at
  // once, as if its time were up.
  vi.spyOn(Atomics, 'wait').mockReturnValue('timed-out')
  guard(fs, ['readFileSync', 'openSync', 'renameSync', 'unlinkSync'])
  guard(fs.promises, ['open', 'readFile', 'rename'])
  // Date stays real, because isScanned compares it with the change times that the disk gives. The
  // waits between two tries pass only when a test moves the clock.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
})
afterEach(async () => {
  // The order matters: with the file free and the real clock back, a save that is still trying can
  // come to its end before the folder is removed. The spies go last, since whatever still runs may
  // go through them.
  held = ''
  isShared = false
  scannedMs = 0
  vi.useRealTimers()
  await whenSaved(() => fs.rmSync(dir, { recursive: true, force: true }))
  vi.restoreAllMocks()
})

/**
 * The age counts from the last change of the .tmp file. With scannedMs at 200, one written 50 ms
 * ago is held and one written 250 ms ago is free. A file that doesn't exist counts as changed in
 * 1970 and so isn't held. statSync is not among the guarded calls, so this can't end up calling
 * itself.
 */
const isScanned = (file: unknown) =>
  scannedMs > 0 &&
  String(file).endsWith('.tmp') &&
  Date.now() - (fs.statSync(String(file), { throwIfNoEntry: false })?.ctimeMs ?? 0) < scannedMs

/** Lets the calls fail that name the held file, as they do on Windows. */
function guard(module: object, names: string[]): void {
  const calls = module as Record<string, (...args: unknown[]) => unknown>
  for (const name of names) {
    const call = calls[name]!
    vi.spyOn(calls, name).mockImplementation((...args) => {
      // A rename names two files, and either may be the held one. For the other calls the second
      // argument is flags or options, which match no path.
      const files = args.slice(0, 2)
      // A shared file can still be opened and read; only a rename from or to it fails.
      const isHeld = !!held && files.includes(held) && (!isShared || name.startsWith('rename'))
      if (!isHeld && !files.some(isScanned)) return call(...args)
      const busy = Object.assign(new Error(`EBUSY: resource busy or locked, ${name}`), { code: 'EBUSY' })
      // The failure has to come the way the real call would give it: thrown at once by the
      // synchronous functions, as a rejected promise by those of fs.promises.
      if (module === fs) throw busy
      return Promise.reject(busy)
    })
  }
}

test.each<[file: string, channel: string, ...args: unknown[]]>([
  ['settings.json', 'settings:get'],
  ['users.json', 'user:list'],
  ['install-record.json', 'update:records'],
  ['u1/assignments/index.json', 'assign:list'],
  ['u1/assignments/index.json', 'assign:get', 'a1'],
  ['u1/wrongbook/index.json', 'wrong:list'],
  ['u1/askbag/index.json', 'askbag:list'],
  ['u1/jobs/index.json', 'job:list'],
  ['u1/knowledge/index.json', 'kb:list'],
  ['u1/conversations/index.json', 'idx:dates'],
  ['u1/conversations/2026-01-02.json', 'conv:load', '2026-01-02'],
  ['u1/chat/session.json', 'mainchat:load'],
  ['u1/report/ask.json', 'report:load'],
  ['u1/kb/a1__map.json', 'kbconv:load', 'a1', 'map'],
  ['u1/companion/qa.json', 'qa:log', ['a1']],
  ['u1/reward/ledger.json', 'reward:get'],
  ['u1/favorites.json', 'favorites:list'],
  ['u1/token/token-log.jsonl', 'token:query', {}],
  [`u1/oplog/${today.slice(0, 7)}.json`, 'op:log'],
  ['u1/parent-inbox/sent.json', 'parent:status'],
  ['u1/images/p.jpg', 'img:read', 'p.jpg'],
])(
  '%s is answered whole by %s once it is free, and refused in words when it never is',
  async (file, ...request) => {
    held = path.join(dir, file)
    // The handler is attached at once, or a refusal that comes while the clock is being moved
    // would count as an unhandled rejection.
    const refused = page.ask(...request).catch((error: Error) => error.message)
    await vi.advanceTimersByTimeAsync(31_000)
    expect(await refused).toMatch(/^数据文件正被.*请稍后再试$/)

    await vi.advanceTimersByTimeAsync(2000)
    // The second request starts with the file still held and has to outlast 2 seconds of that.
    // Once the file is free, 250 ms must be enough for the next try. An empty list as the answer
    // would fail below, for want of WORD.
    const answered = page.ask(...request)
    await vi.advanceTimersByTimeAsync(2000)
    held = ''
    await vi.advanceTimersByTimeAsync(250)
    const answer = JSON.stringify(await answered)
    // Pictures are answered in base64, so WORD has to be looked for in that form.
    expect(answer).toContain(request[0] === 'img:read' ? Buffer.from(WORD).toString('base64') : WORD)
  },
)

/**
 * The trace is what the file must contain after the request. The file needn't be the one that the
 * channel is named after: a new subject for a1 has to reach the knowledge index as well.
 * mainchat:save sends the old messages along with the new one, so WORD is expected to remain there
 * too.
 */
const CHANGES: [file: string, trace: string, channel: string, ...args: unknown[]][] = [
  ['settings.json', 'my-voice', 'settings:save', { ttsVoice: 'my-voice' }],
  ['users.json', '妹妹', 'user:setNickname', 'u2', '妹妹'],
  ['u1/assignments/index.json', '新要求', 'assign:patch', 'a1', { requirement: '新要求' }],
  ['u1/assignments/index.json', '"a2"', 'assign:upsert', assignment('a2')],
  ['u1/knowledge/index.json', '物理', 'assign:patch', 'a1', { subject: '物理' }],
  ['u1/wrongbook/index.json', 'mastered', 'wrong:set-state', 'w1', 'mastered'],
  ['u1/askbag/index.json', '"b2"', 'askbag:add', question('b2', { text: '新问题' })],
  ['u1/chat/session.json', '新话', 'mainchat:save', { messages: [...dialogue.messages, { text: '新话' }] }],
  ['u1/companion/qa.json', '新问题', 'companion:qa', { text: '新问题' }],
  ['u1/reward/ledger.json', '贴纸', 'reward:spin', 1, '贴纸'],
  ['u1/favorites.json', '新图', 'favorites:add', '# 新图'],
  [`u1/oplog/${today.slice(0, 7)}.json`, 'nav.menu', 'op:append', { action: 'nav.menu' }],
]

test.each(CHANGES)('%s keeps what it held and gets %s', async (file, trace, ...request) => {
  // If a failed read were taken for an empty file, the change would be written to it and
  // everything older lost. That is why both WORD and the trace are looked for, and not the trace
  // alone.
  held = path.join(dir, file)
  const changed = page.ask(...request)
  await vi.advanceTimersByTimeAsync(3000)
  held = ''
  await vi.advanceTimersByTimeAsync(250)
  await changed
  const now = fs.readFileSync(path.join(dir, file), 'utf8')
  expect(now).toContain(WORD)
  expect(now).toContain(trace)
})

test.each<[file: string, channel: string, ...args: unknown[]]>([
  ['settings.json', 'settings:save', { ttsVoice: 'my-voice' }],
  ['users.json', 'user:setNickname', 'u2', '妹妹'],
  ['u1/favorites.json', 'favorites:add', '# 新图'],
])('%s can be read and never replaced: %s says so within half a minute', async (file, ...request) => {
  held = path.join(dir, file)
  // Reading succeeds now, so the request gets as far as putting the new file in the place of the
  // old one, and that step fails each time.
  isShared = true
  const since = performance.now()
  let refusal = ''
  page.ask(...request).catch((error: Error) => (refusal = error.message))
  // performance is faked, so these are 35 seconds of the fake clock, at most 140 steps of 250 ms.
  // The loop ends early as soon as the refusal has come.
  while (!refusal && performance.now() - since < 35_000) {
    // Time passes only for what waits for it: the disk has a time of its own.
    if (vi.getTimerCount()) await vi.advanceTimersByTimeAsync(250)
    await wait(1)
  }
  expect(refusal).toMatch(/^数据文件正被.*请稍后再试$/)
})

test('new files that a scanner holds reach their places, and the application goes on meanwhile', async () => {
  // Real time is needed here: a .tmp file is let go when it is really 200 ms old, and moving a
  // fake clock doesn't age it.
  vi.useRealTimers()
  scannedMs = 200
  const stoodStill = vi.spyOn(Atomics, 'wait')
  // All requests go out at once, and several meet in the same file: three change assignments, and
  // the ledger takes both a spin and a settlement. None may write over the result of another.
  const names = await Promise.all([
    ...CHANGES.map(([, , ...request]) => page.ask(...request)),
    page.ask('reward:settle', '2026-01-02', 5, false),
    page.ask('img:save', 'data:image/png;base64,AAAA'),
    page.ask('file:store', { name: 'a.mp3', data: Buffer.from('a') }),
  ])
  for (const [file, trace] of CHANGES) {
    const now = fs.readFileSync(path.join(dir, file), 'utf8')
    expect(now).toContain(WORD)
    expect(now).toContain(trace)
  }
  expect(fs.readFileSync(path.join(dir, 'u1/reward/ledger.json'), 'utf8')).toContain('2026-01-02')
  // Counted from the end, so that CHANGES can grow: -2 is the name of the saved picture, -1 the
  // answer of file:store.
  expect(fs.readdirSync(path.join(dir, 'u1/images'))).toContain(names.at(-2))
  expect(names.at(-1)).toMatchObject({ ok: true })
  expect(stoodStill).not.toHaveBeenCalled()
})

test.each([80, 400])(
  'the last words of a closing page are stored, also while a scanner takes %i ms',
  async (ms) => {
    vi.useRealTimers()
    // In this one case standing still is allowed, so the real wait comes back and the new spy only
    // counts its calls.
    vi.mocked(Atomics.wait).mockRestore()
    const stoodStill = vi.spyOn(Atomics, 'wait')
    scannedMs = ms
    const words = (id: string) => ({ messages: [{ id, role: 'user', text: id }] })
    // Not awaited, so that the count below covers just the waits made before the call returns to
    // the page.
    void page.ask('mainchat:save-sync', words('晚安'))
    // The page is ended after half a second.
    expect(stoodStill.mock.calls.length).toBeLessThan(10)
    // The list sent here holds only the second message. With behindStored it must be added to what
    // is stored, or the first message would be gone from the file.
    void page.ask('mainchat:save-sync', { ...words('明天见'), behindStored: true })
    await whenSaved(() => undefined)
    const now = fs.readFileSync(path.join(dir, 'u1/chat/session.json'), 'utf8')
    expect(now).toContain('晚安')
    expect(now).toContain('明天见')
  },
)

test.each(['settings.json', 'users.json'])(
  'a switch of the user that can’t write %s changes neither',
  async (file) => {
    // Only settings.json has a nickname at its top level, so this gives the nickname from the one
    // file and currentUser from the other. A switch that got through halfway would change one of
    // the two.
    const stored = () =>
      ['settings.json', 'users.json'].map((name) => {
        const { nickname, currentUser } = JSON.parse(fs.readFileSync(path.join(dir, name), 'utf8')) as {
          nickname?: string
          currentUser?: string
        }
        return nickname ?? currentUser
      })
    // Stands in the way of every write.
    fs.mkdirSync(path.join(dir, `${file}.tmp`))
    await expect(page.ask('user:switch', 'u2')).rejects.toThrow()
    expect(stored()).toEqual([WORD, 'u1'])
  },
)

// The replies are the ok of the backup and of the switch, in this order; last is the user who is
// current afterwards.
test.each([
  { stick: 'stays', replies: [true, true], last: 'u2' },
  { stick: 'is pulled out', replies: [false, false], last: 'u1' },
])('a switch of the user waits for the backup whose stick $stick', async ({ stick, replies, last }) => {
  const usb = fs.mkdtempSync(path.join(os.tmpdir(), 'usb-'))
  vi.spyOn(dialog, 'showOpenDialog').mockResolvedValue({ canceled: false, filePaths: [usb] })
  // The backup is caught at a copy of the picture in the images folder beside u1. The one inside
  // u1 stays free.
  held = path.join(dir, 'images/p.jpg')
  copyFolder(path.join(dir, 'u1/images'), path.dirname(held))
  const backup = page.ask('data:backup')
  // The switch is asked for only once the backup is stuck at the held file. Sooner, it might find
  // no backup to wait for.
  await vi.waitFor(() => expect(fs.promises.open).toHaveBeenCalledWith(held))
  let isAnswered = false
  const moved = page.ask('user:switch', 'u2').finally(() => (isAnswered = true))
  await vi.advanceTimersByTimeAsync(3000)
  expect(isAnswered).toBe(false)
  // The stick disappears while the backup is still stuck, so the backup fails only after the
  // switch has begun to wait for it.
  if (stick !== 'stays') fs.rmSync(usb, { recursive: true })
  held = ''
  await vi.advanceTimersByTimeAsync(250)
  const [saved, switched] = (await Promise.all([backup, moved])) as { ok: boolean; message?: string }[]
  expect([saved!.ok, switched!.ok]).toEqual(replies)
  // The switch is refused because of the backup, so its message has to pass on the backup's own
  // reason.
  if (saved!.message)
    expect(switched!.message).toContain(
      `再点一次「切换到这个用户」就行；要重新备份，请打开「设置 → 数据备份、导入」。原因：${saved!.message}`,
    )
  const currentUser = async () => ((await page.ask('user:list')) as { currentUser: string }).currentUser
  expect(await currentUser()).toBe(last)
  // One that failed some time ago keeps nobody.
  expect(await page.ask('user:switch', 'u2')).toEqual({ ok: true })
  expect(await currentUser()).toBe('u2')
  fs.rmSync(usb, { recursive: true, force: true })
})
