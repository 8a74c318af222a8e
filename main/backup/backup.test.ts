/*
 * Runs backup and import end to end on real temporary folders and judges them by the files they
 * leave and the replies they give. One folder plays the application's data and another the stick;
 * a test fills both, calls backupInto or importFrom, and compares the data before and after.
 * Trouble such as a full disk, a held file or a power cut comes from spies on Node's fs functions
 * or from the progress callback, which changes folders in the middle of a copy. Where a restart
 * matters, finishExchange and unfinishedImport are called by hand after the broken import. Each
 * test gets new folders, and the hooks undo spies and module state that would otherwise reach the
 * next one.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { setImmediate as nextTurn } from 'node:timers/promises'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { DialogReply } from '../../common/records/shell'
import { copyFolder } from '../../test/copyFolder'
import { getSettings, invalidateSettingsCache, saveSettings } from '../settings/store'
import { setDataRoot } from '../base/dataRoot'
import { inLine } from '../base/inLine'
import { getAssignment, patchAssignment } from '../store/assignments'
import { assignment } from '../store/fixtures'
import { loadUsers } from '../users/users'
import { backupInto, wasBackupCut } from './backup'
import { finishExchange, forgetImport, unfinishedImport } from './exchange'
import { aroundImport, importFrom } from './import'

// Pages and their staleness are tested with real windows.
vi.mock('../base/staleness')
// Vitest lifts these mock calls above the imports, so the modules under test load the mocks from
// the start, wherever the calls stand in the file.
vi.mock('../settings/autostart')

/** The sentence of a refusal. */
const refusal = (reply: DialogReply) => (reply.ok ? undefined : reply.message)

let base: string
/**
 * The helpers read this variable at each call, so a test can point it at another folder and
 * records() then describes that one.
 */
let data: string
let usb: string

/**
 * Creates missing parent folders, so tests can name deeply nested files without preparing them.
 */
const write = (file: string, content: string) => {
  fs.mkdirSync(path.dirname(file), { recursive: true })
  fs.writeFileSync(file, content)
}
/**
 * Adds or overwrites and removes nothing. A second call on the same folder therefore changes its
 * state instead of resetting it, and several tests build on what an earlier call left there.
 */
const fill = (dir: string, files: Record<string, string>) => {
  for (const [name, content] of Object.entries(files)) write(path.join(dir, name), content)
}
/** Every file below a folder with its content; an empty folder ends with a slash. */
function contents(dir: string): Record<string, string> {
  const found: Record<string, string> = {}
  for (const entry of fs.readdirSync(dir, { recursive: true, withFileTypes: true })) {
    const full = path.join(entry.parentPath, entry.name)
    // Forward slashes on every platform, so the expected keys can be written one way.
    const name = path.relative(dir, full).replaceAll(path.sep, '/')
    // A folder that holds something gets no key of its own, as its files already show it. The
    // entry for an empty one makes toEqual notice folders that were left behind or lost.
    if (entry.isFile()) found[name] = fs.readFileSync(full, 'utf8')
    else if (fs.readdirSync(full).length === 0) found[`${name}/`] = ''
  }
  return found
}
/** The data without the log, which every import writes to, and what it has replaced. */
const records = () =>
  Object.fromEntries(Object.entries(contents(data)).filter(([name]) => !/^(?:logs|导入前的数据-)/.test(name)))
/** What imports have replaced, as it was. */
const replaced = () =>
  Object.fromEntries(
    Object.entries(contents(data)).flatMap(([name, content]) => {
      // Cuts off the dated folder: 导入前的数据-20260101-0900/users.json is compared as users.json. If
      // two imports had replaced the same file, only the one listed last would remain in the
      // result.
      const place = /^导入前的数据-[\d-]+\/(.+)/.exec(name)?.[1]
      return place ? [[place, content]] : []
    }),
  )

/**
 * The name is the same for everybody; tests that need different ones spread this object and set
 * their own.
 */
const child = (id: string, nickname: string, createdAt: number) => ({
  id,
  name: '用户1',
  nickname,
  createdAt,
})
/**
 * The current user is u_default here. Tests with somebody else at work write the JSON themselves.
 */
const registry = (...users: object[]) => JSON.stringify({ v: 1, users, currentUser: 'u_default' })
const homework = 'assignments/index.json'

/** What the application writes for somebody who only looks around. */
const looked = (home: string) => ({
  [`${home}/chat/session.json`]: '{"v":2,"messages":[]}',
  [`${home}/reward/ledger.json`]: '{"days":[{"day":"2026-12-28","stars":0}],"spins":[]}',
  [`${home}/oplog/2026-12.json`]: '[{"at":1,"action":"nav.menu","detail":"作业"}]',
})

beforeEach(() => {
  // Keeps the log lines of imports and backups out of the test output. A test that restores all
  // mocks halfway has to silence it again.
  vi.spyOn(console, 'log').mockImplementation(() => {})
  base = fs.mkdtempSync(path.join(os.tmpdir(), 'backup-'))
  data = path.join(base, 'data')
  usb = path.join(base, 'usb')
  fs.mkdirSync(data)
  fs.mkdirSync(usb)
  app.setPath('userData', data)
  // The settings module outlives a single test, so anything it cached from the previous data
  // folder must go once the path has changed.
  invalidateSettingsCache()
})
afterEach(() => {
  // Comes first because a test may have replaced fs functions, and the removal below needs the
  // real ones.
  vi.restoreAllMocks()
  // Empties the exported array in place, since the import module holds the same array; hooks of
  // one test would otherwise run in the next.
  aroundImport.length = 0
  setDataRoot('')
  fs.rmSync(base, { recursive: true, force: true })
})

test('a backup holds what belongs to the user, and an import brings it back over a newer state', async () => {
  // Exactly these files must reach the backup. The ones added around them below are a half-written
  // file, logs, caches, files of the host and the identity of this computer, and some of them lie
  // inside the user's own folder.
  const kept = {
    'users.json': registry(child('u_default', '小明', 1)),
    'settings.json.bak-20260101': '{}',
    'users/u_default/assignments/index.json': '{"v":1,"data":["数学"]}',
    'users/u_default/images/a.jpg': 'photo',
  }
  fill(data, {
    ...kept,
    'users/u_default/jobs/index.json.tmp': 'half',
    'users/u_default/Preferences': 'host',
    'users/u_default/logs/x.log': 'log',
    'Cache/data_0': 'cache',
    'Local State': 'host',
    'parent-link.json': '{}',
    'device-id': 'first',
  })
  const backup = await backupInto(usb)
  expect(backup).toMatchObject({ ok: true })
  const dir = backup.ok ? backup.path : ''
  expect(path.basename(dir)).toMatch(/^Pelomi数据备份-\d{8}-\d{4}$/)
  // The folder jobs arrives empty: its only file is a temporary one, which is left out, but the
  // folder itself is still made.
  expect(contents(dir)).toEqual({ ...kept, 'users/u_default/jobs/': '' })

  fill(data, {
    'users/u_default/assignments/index.json': '{"v":1,"data":[]}',
    'users/u_2/favorites.json': '[]',
  })
  expect(await importFrom(dir)).toEqual({ ok: true, path: dir })
  // The registry is merged with the one here and need not come back letter for letter, so it is
  // left out. toMatchObject also lets files stay that the backup never had, such as the favorites
  // of u_2.
  const { 'users.json': _, ...rest } = kept
  expect(records()).toMatchObject({ ...rest, 'users/u_2/favorites.json': '[]' })
})

test('imported settings take effect, and the next save builds on them', async () => {
  // Also fills the settings cache with the old name, so the read after the import would show it if
  // the import did not drop that cache.
  await saveSettings({ nickname: '旧名字' })
  fill(usb, { 'settings.json': '{"nickname":"小明","ttsVoice":"v","providerV":4}' })
  const after = vi.fn()
  const failing = () => {
    throw new Error('one of them fails')
  }
  // This pair fails in both halves. The import must still succeed and the second pair must still
  // get its call afterwards, so one broken hook may not hold up the others.
  aroundImport.push({ before: () => Promise.resolve().then(failing), after: failing })
  aroundImport.push({ before: async () => expect(getSettings().nickname).toBe('旧名字'), after })
  expect((await importFrom(usb)).ok).toBe(true)
  expect(getSettings().nickname).toBe('小明')
  // The new save names only the nickname. Getting ttsVoice back shows that it was merged into the
  // imported settings and not into the ones from before.
  expect((await saveSettings({ nickname: '小红' })).ttsVoice).toBe('v')
  expect(after).toHaveBeenCalledOnce()
})

test('a pupil whom the backup does not know can still be chosen afterwards', async () => {
  // The sister is known only here and the brother only to the backup, yet both are called 用户2.
  // They differ in id and createdAt.
  const [mine, sister, brother] = [
    child('u_default', '小明', 1),
    { ...child('u2', '小满', 2), name: '用户2' },
    { ...child('u3', '小川', 3), name: '用户2' },
  ]
  fill(data, { 'users.json': JSON.stringify({ v: 1, users: [mine, sister], currentUser: 'u2' }) })
  fill(usb, { 'users.json': JSON.stringify({ v: 1, users: [mine, brother], currentUser: 'u3' }) })
  expect((await importFrom(usb)).ok).toBe(true)
  // Both children are kept. As 用户2 is taken by the sister, the brother becomes 用户3, and the
  // current user stays u2 although the backup names u3.
  expect(loadUsers()).toEqual({ users: [mine, sister, { ...brother, name: '用户3' }], currentUser: 'u2' })
})

test('a whole data folder of another computer brings neither its caches nor its identity', async () => {
  const theirs = { 'kws/keywords.txt': '小派', 'parent-inbox/3-口算.pdf': 'worksheet' }
  fill(data, { 'device-id': 'second' })
  // The capital letters in Parent-Link.json matter: the name must be recognized in any case, or
  // the link of the other computer would come along.
  fill(usb, {
    'users.json': '{}',
    'device-id': 'first',
    'Parent-Link.json': '{"machineCode":"m","linkToken":"t"}',
    'Local Storage/x': 'x',
    DIPS: 'held by the runtime while it runs',
    ...theirs,
  })
  expect((await importFrom(usb)).ok).toBe(true)
  // toEqual instead of toMatchObject, so anything extra fails the test. The registry without users
  // does not arrive either.
  expect(records()).toEqual({ 'device-id': 'second', ...theirs })
})

test.each([
  ['the data folder of a user', 'users/u_default', false],
  ['a folder below it', 'users/u_default/images/照片', false],
  ['the top of the data folder', '.', true],
])('a backup into %s', async (_name, where, ok) => {
  // For the last case this is the data folder itself, where a backup is allowed; the folders of a
  // user are not.
  const target = path.join(data, where)
  fs.mkdirSync(target, { recursive: true })
  fill(data, { 'users.json': '{}' })
  const before = records()
  const reply = await backupInto(target)
  expect(reply.ok).toBe(ok)
  // The new backup lies inside the folder being backed up, so this also shows that it does not
  // contain itself.
  if (reply.ok) expect(contents(reply.path)).toEqual({ 'users.json': '{}' })
  else {
    expect(refusal(reply)).toMatch(/换一个文件夹/)
    expect(records()).toEqual(before)
  }
})

// In the second case the stick has three backup folders. The reply must suggest 20260202: 20260303
// is later but holds the note of an unfinished backup, and 20260101 is older.
test.each<[string, Record<string, string>, RegExp]>([
  ['a foreign folder', { '作业.docx': 'x' }, /不是有效的Pelomi备份/],
  [
    'the stick with the backups',
    Object.fromEntries(
      ['20260101-0900/users.json', '20260202-0900/users.json', '20260303-0900/备份没有做完.txt'].map(
        (name) => [`Pelomi数据备份-${name}`, '{}'],
      ),
    ),
    /不是有效的Pelomi备份.*请选择里面的「Pelomi数据备份-20260202-0900」/,
  ],
  ['the settings of another program', { 'settings.json': '{"editor.fontSize":14}' }, /不是有效的Pelomi备份/],
  [
    'a damaged table',
    { 'settings.json': '{"nickname":"b"}', 'users/u_default/assignments/index.json': '{"v":1,"da' },
    /index\.json 已经损坏/,
  ],
])('%s is refused and the data stays whole', async (_name, files, message) => {
  // The data here has files of the same names, so even a partial import would show in the
  // comparison.
  fill(data, { 'settings.json': '{"nickname":"a"}', 'users/u_default/assignments/index.json': '{"v":1}' })
  const before = records()
  fill(usb, files)
  expect(refusal(await importFrom(usb))).toMatch(message)
  expect(records()).toEqual(before)
})

test.each([
  ['file', 'users/u_default/images/a.jpg'],
  ['folder', 'users/u_default/uploads'],
])('a backup with a link to a %s of this computer brings nothing', async (kind, name) => {
  // Lies beside both folders, so its content can only reach the data by following the link.
  fill(base, { 'secret/key.txt': 'secret' })
  fill(usb, { 'users.json': '{}', 'users/u_default/images/b.jpg': 'photo' })
  // The type counts on Windows only, where a junction can be made without special rights; other
  // systems ignore it.
  fs.symlinkSync(
    path.join(base, 'secret', kind === 'file' ? 'key.txt' : ''),
    path.join(usb, name),
    'junction',
  )
  expect(refusal(await importFrom(usb))).toContain(`${path.normalize(name)} 只是指向别处的链接`)
  // The ordinary photo b.jpg is missing too: one link refuses the whole import, not just the
  // linked file.
  expect(records()).toEqual({})
})

test('what a cloud drive keeps is no link, though a listing calls it one', async () => {
  const photo = 'users/u_default/images/a.jpg'
  fill(usb, { 'users.json': '{}', [photo]: 'photo' })
  // From here on, directory entries claim to be links and no directories. The import can only
  // succeed if it asks about the path itself before it believes a listing.
  vi.spyOn(fs.Dirent.prototype, 'isSymbolicLink').mockReturnValue(true)
  vi.spyOn(fs.Dirent.prototype, 'isDirectory').mockReturnValue(false)
  expect((await importFrom(usb)).ok).toBe(true)
  expect(fs.existsSync(path.join(data, photo))).toBe(true)
})

test('a folder that contains the data folder is refused, also through a link', async () => {
  // Makes the outer folder look like something that can be imported, so that the refusal has to
  // come from the data folder lying inside it.
  fill(base, { 'settings.json': '{"nickname":"a"}' })
  const link = path.join(os.tmpdir(), `${path.basename(base)}-link`)
  fs.symlinkSync(base, link, 'junction')
  try {
    for (const dir of [base, link]) expect(refusal(await importFrom(dir))).toMatch(/正在使用的数据/)
    expect(records()).toEqual({})
  } finally {
    // The link lies beside the base folder and not in it, so the cleanup after each test would not
    // remove it.
    fs.unlinkSync(link)
  }
})

test('a disk that fills up in the middle of an import leaves everything as it was', async () => {
  const names = ['a', 'b'].map((name) => `users/u_default/images/${name}.jpg`)
  for (const [dir, text] of [
    [data, 'old'],
    [usb, 'new'],
  ] as const) {
    // Each side has the same three files with its own text, so a file that was swapped too early
    // is recognized by its content.
    fill(dir, { 'settings.json': `{"nickname":"${text}"}`, [names[0]!]: text, [names[1]!]: text })
  }
  const before = records()
  const { open } = fs.promises
  vi.spyOn(fs.promises, 'open').mockImplementation(async (file, ...how) => {
    if (!String(file).endsWith('b.jpg.tmp')) return open(file, ...how)
    // Leaves the beginning of the file behind, as a full disk does. If the import did not clean
    // up, b.jpg.tmp would appear in records().
    fs.writeFileSync(String(file), 'ne')
    throw Object.assign(new Error('ENOSPC: no space left on device, write'), { code: 'ENOSPC' })
  })
  expect(refusal(await importFrom(usb))).toMatch(/^磁盘空间不够了.*ENOSPC/)
  expect(records()).toEqual(before)
  // Reads through the settings module, which must not hold on to the imported name after the
  // failure.
  expect(getSettings().nickname).toBe('old')
})

test('a power cut at any moment of an import leaves the old data, or the next start brings the new ones', async () => {
  const home = 'users/u_default'
  const kept = { [`${home}/favorites.json`]: '["只在这里"]' }
  // Everything in here has to give way, including the .changes file that the backup lacks: changes
  // to the old table must not end up beside the new one. The favorites above are only here and
  // stay.
  const old = {
    'users.json': registry(child('u_default', '小明', 1)),
    'settings.json': '{"nickname":"小明"}',
    [`${home}/${homework}`]: '["旧"]',
    [`${home}/${homework}.changes`]: '旧',
    [`${home}/images/turned.jpg`]: 'old',
  }
  fill(data, { ...old, ...kept })
  fill(usb, {
    'users.json': registry(child('u_default', '明明', 1), child('u2', '小满', 2)),
    'settings.json': '{"nickname":"明明"}',
    [`${home}/${homework}`]: '["新"]',
    [`${home}/askbag/index.json`]: '["新"]',
    [`${home}/images/turned.jpg`]: 'new',
    [`users/u2/${homework}`]: '["小满"]',
  })
  const cuts: string[] = []
  // Copies the whole data folder right before each call of the given function. Every copy is what
  // the disk would hold if the power failed at that moment, so a single import yields all the
  // moments to test.
  const cutBefore = (owner: object, call: string) => {
    const real = (owner as Record<string, (...args: unknown[]) => unknown>)[call]!
    vi.spyOn(owner as Record<string, () => unknown>, call).mockImplementation((...args: unknown[]) => {
      const dir = path.join(base, `cut${cuts.length}`)
      // Has to finish before the real call goes on, and must not itself use one of the watched
      // functions, or each copy would start another one.
      copyFolder(data, dir)
      cuts.push(dir)
      return real(...args)
    })
  }
  // These functions move and remove files, and open starts new ones, so the copies fall between
  // the steps that change the folder. A step made through another function would need to be added
  // here.
  for (const call of ['renameSync', 'rmSync']) cutBefore(fs, call)
  for (const call of ['open', 'rename', 'rm']) cutBefore(fs.promises, call)
  expect(await unfinishedImport()).toBeUndefined()
  expect((await importFrom(usb)).ok).toBe(true)
  vi.restoreAllMocks()
  // Restoring the mocks also brought back the real console.log.
  vi.spyOn(console, 'log').mockImplementation(() => {})
  const whole = records()
  // The replaced data holds each old file as it was, and beside them the record that the import
  // keeps of itself. The favorites are absent because nothing took their place.
  expect(replaced()).toEqual({ ...old, 'import-begun.json': expect.any(String) as string })

  const outcomes = new Set<string | undefined>()
  for (const dir of cuts) {
    // From now on records() reads this copy, and the next line lets the application code work in
    // it too.
    data = dir
    app.setPath('userData', dir)
    // Plays the next start: an exchange that had got far enough is completed, and an earlier one
    // is left for the question that follows.
    finishExchange()
    // Asked before forgetImport, which clears the record that the name comes from.
    const name = (await unfinishedImport())?.name
    await forgetImport()
    outcomes.add(name)
    fs.rmSync(path.join(dir, 'import-begun.json.tmp'), { force: true })
    // The homework decides which state is expected. If it is still the old one, everything must be
    // old; otherwise everything must equal the complete import. A mixture fails in both cases.
    expect(records()).toEqual(records()[`${home}/${homework}`] === '["旧"]' ? { ...old, ...kept } : whole)
    // Whoever has no homework from the backup is told so, unless it had hardly begun.
    if (name) expect(records()).toEqual({ ...old, ...kept })
  }
  // Both endings must occur among the copies. If no cut ever left an unfinished import, the loop
  // would pass without having tested that path.
  expect(outcomes).toEqual(new Set([undefined, 'usb']))
}, 120_000)

test('an import that breaks off among the files says so, and the next start completes it', async () => {
  const photo = 'users/u_default/images/a.jpg'
  fill(data, { 'users.json': '{}', [`users/u_default/${homework}`]: '["旧"]', [photo]: 'old' })
  const brought = { [`users/u_default/${homework}`]: '["新"]', [photo]: 'new' }
  fill(usb, { 'users.json': '{}', ...brought })
  const rename = fs.renameSync
  const after = vi.fn()
  aroundImport.push({ after })
  const broken = vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    // Renaming the photo onto itself is let through, and only putting the new one in its place
    // fails. The trouble therefore appears after the exchange has begun, which is why the reply
    // says partly.
    if (from !== to && to === path.join(data, photo)) throw Object.assign(new Error('EIO'), { code: 'EIO' })
    rename(from, to)
  })
  expect(await importFrom(usb)).toMatchObject({ ok: false, partly: true })
  // What ran before would go on with halves.
  expect(after).not.toHaveBeenCalled()
  broken.mockRestore()
  // Stands for the next start, now with a disk that works. Nothing may remain unfinished, and both
  // files must be the new ones.
  finishExchange()
  expect(await unfinishedImport()).toBeUndefined()
  expect(records()).toMatchObject(brought)
})

test('a backup that the disk cannot hold is refused before anything is copied', async () => {
  fill(data, { 'users.json': '{}' })
  vi.spyOn(fs.promises, 'statfs').mockImplementation(() => {
    // An application that ended while everything was counted would say so at its next start as well.
    expect(wasBackupCut()).toBe(true)
    // 0 free blocks of 4096 bytes make 0 bytes, too few even for the two characters of users.json.
    return Promise.resolve({ bavail: 0, bsize: 4096 } as fs.StatsFs)
  })
  expect(refusal(await backupInto(usb))).toMatch(/磁盘空间不够/)
  // The stick stays empty, and a refusal does not count as a backup that was cut off.
  expect([contents(usb), wasBackupCut()]).toEqual([{}, false])
})

test('a file that a scanner looks at because it was just saved is waited for', async () => {
  const file = path.join(data, 'users', 'u_default', 'favorites.json')
  fill(data, { 'users.json': '{"v":1}', 'users/u_default/favorites.json': '[]' })
  let scannedUntil = 0
  // Time is up as soon as scannedUntil has passed; as it starts at 0, the file is free until the
  // job below has written it.
  const isHeld = (target: unknown) => target === file && performance.now() < scannedUntil
  const busy = Object.assign(new Error('EBUSY: resource busy or locked'), { code: 'EBUSY' })
  for (const call of ['openSync', 'copyFileSync'] as const) {
    const real = fs[call] as (...args: unknown[]) => unknown
    vi.spyOn(fs, call).mockImplementation(((...args: unknown[]) => {
      // Both functions take the file they read as their first argument, so one check serves them.
      // Other files pass through.
      if (isHeld(args[0])) throw busy
      return real(...args)
    }) as never)
  }
  // Deliberately not awaited: the job is still waiting its 20 ms when the backup starts. The
  // backup has to let it finish and then try again for the 300 ms in which the file is held.
  void inLine('favorites', async () => {
    await new Promise((resolve) => setTimeout(resolve, 20))
    fs.writeFileSync(file, '["new"]')
    scannedUntil = performance.now() + 300
  })
  const backup = await backupInto(usb)
  expect(backup).toMatchObject({ ok: true })
  // Looks for the content alone, because the path contains the time of the backup. Finding ["new"]
  // shows that both waits took place.
  expect(Object.values(contents(usb))).toContain('["new"]')
})

test.each([
  ['a recording that a player shows', 'uploads/clip.mp4', /占用/],
  ['a worksheet from the parents', 'parent-inbox/3-口算.pdf', /^「3-口算.pdf」正被别的程序打开/],
])('%s can be read but not replaced: the import gives up and changes nothing', async (_, name, why) => {
  const clip = `users/u_default/${name}`
  const table = 'users/u_default/askbag/index.json'
  fill(data, { 'users.json': '{}', [table]: '[]', [clip]: 'old' })
  fill(usb, { 'users.json': '{}', [table]: '["new"]', [clip]: 'new' })
  const before = records()
  const rename = fs.renameSync
  vi.spyOn(fs, 'renameSync').mockImplementation((from, to) => {
    // Even a rename onto itself fails here, unlike in the test of the import that breaks off. The
    // import can thus find out before it exchanges anything, and the table beside the file stays
    // as it was.
    if (to === path.join(data, clip)) throw Object.assign(new Error('EPERM: rename'), { code: 'EPERM' })
    rename(from, to)
  })
  // The import waits and tries again while a file is held, and these fakes let that time pass at
  // once. setImmediate stays real, since the loop below needs it.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] })
  try {
    let reply: DialogReply | undefined
    void importFrom(usb).then((answer) => (reply = answer))
    // Each round moves the pretended clock by 250 ms and then gives the real event loop a turn.
    // Without that turn the file operations, which run in real time, could not finish between the
    // waits.
    while (!reply) {
      await vi.advanceTimersByTimeAsync(250)
      await nextTurn()
    }
    expect(refusal(reply)).toMatch(why)
  } finally {
    vi.useRealTimers()
  }
  expect(records()).toEqual(before)
})

test('a stick that was pulled out is asked for, whatever the system calls it', async () => {
  fill(data, { 'users.json': '{}', 'users/u_default/images/a.jpg': 'a', 'users/u_default/images/b.jpg': 'b' })
  // Also serves as progress callback, so the stick disappears while the copying is under way.
  const pull = () => {
    try {
      fs.rmSync(usb, { recursive: true, force: true })
    } catch {
      // Some systems keep the folder of an open file.
      fs.renameSync(usb, path.join(base, `${performance.now()}`))
    }
  }
  // Copying on makes the folder anew on some systems.
  expect(refusal(await backupInto(usb, pull))).toMatch(/插好 U 盘|不在原来的位置/)
  // The backup may have made the folder again after the first pull, so it is removed once more
  // before the import looks for it.
  pull()
  expect(refusal(await importFrom(usb))).toMatch(/插好 U 盘/)
  // Puts the stick back with two photos, so that there is something left to copy when it is pulled
  // out.
  fill(usb, { 'users.json': '{}', 'users/u_default/images/c.jpg': 'c', 'users/u_default/images/d.jpg': 'd' })
  const before = records()
  expect(refusal(await importFrom(usb, pull))).toMatch(/插好 U 盘/)
  expect(records()).toEqual(before)
})

test('a backup that was cut off is never imported', async () => {
  fill(data, { 'users.json': '{}', 'users/u_default/images/a.jpg': 'photo' })
  const { open } = fs.promises
  const cut = vi.spyOn(fs.promises, 'open').mockImplementation(async (file, ...how) => {
    if (String(file).endsWith('a.jpg')) throw Object.assign(new Error('EIO: i/o error'), { code: 'EIO' })
    return open(file, ...how)
  })
  expect((await backupInto(usb)).ok).toBe(false)
  cut.mockRestore()
  // The failed backup left a single folder on the stick, and that is the one to try.
  const dir = path.join(usb, fs.readdirSync(usb)[0]!)
  // The two folders inside it must be refused as well, so the import has to look above the chosen
  // folder for signs of an unfinished backup.
  for (const chosen of [dir, path.join(dir, 'users'), path.join(dir, 'users', 'u_default')]) {
    // The backup may have stopped before it made them.
    fs.mkdirSync(chosen, { recursive: true })
    expect(refusal(await importFrom(chosen))).toMatch(/没有做完/)
  }
})

test('files from a read-only medium can be saved again', async () => {
  fill(usb, { 'settings.json': '{"nickname":"a"}' })
  // Readable for everybody and writable for nobody. If the import took over this mode, the save
  // below could fail.
  fs.chmodSync(path.join(usb, 'settings.json'), 0o444)
  expect((await importFrom(usb)).ok).toBe(true)
  expect((await saveSettings({ nickname: 'b' })).nickname).toBe('b')
})

test('the pupil at work stays the current one, under their own nickname', async () => {
  const users = [child('u_default', '小明', 1), { ...child('u2', '小满', 2), name: '用户2' }]
  fill(data, { 'users.json': registry(users[0]!) })
  fill(usb, {
    'users.json': JSON.stringify({ users, currentUser: 'u2' }),
    'settings.json': '{"nickname":"小满","ttsVoice":"v","providerV":4}',
  })
  expect((await importFrom(usb)).ok).toBe(true)
  expect(loadUsers()).toEqual({ users, currentUser: 'u_default' })
  // The settings in the backup carry the nickname of u2, who was at work there. Only the nickname
  // is held back, while ttsVoice comes through.
  expect(getSettings()).toMatchObject({ nickname: '小明', ttsVoice: 'v' })
})

test.each<[string, string, Record<string, string>]>([
  [
    'the folder of one user',
    'users/u_default',
    { 'users.json': '{}', [`users/u_default/${homework}`]: '["新"]' },
  ],
  ['the folder of all users', 'users', { 'users.json': '{}', [`users/u_default/${homework}`]: '["新"]' }],
  [
    'a version that knew one user',
    '',
    { 'settings.json': '{"nickname":"小明"}', [homework]: '["新"]', 'kws/keywords.txt': '' },
  ],
])('%s is imported to where it is read', async (_, chosen, files) => {
  // The user's folder is the data root, as it is while that user works.
  setDataRoot(path.join(data, 'users/u_default'))
  fill(data, { 'users.json': registry(child('u_default', '', 5)), [`users/u_default/${homework}`]: '[]' })
  fill(usb, files)
  expect((await importFrom(path.join(usb, chosen))).ok).toBe(true)
  const { 'users.json': _users, 'settings.json': settings, ...rest } = records()
  const machine = files['kws/keywords.txt'] === undefined ? {} : { 'kws/keywords.txt': '' }
  expect(rest).toEqual({ [`users/u_default/${homework}`]: '["新"]', ...machine })
  // Only the last case brings settings, and with them the nickname 小明 for the single user. In the
  // other two there are none, and the user stays without a name.
  expect(loadUsers().users).toMatchObject([{ id: 'u_default', nickname: settings ? '小明' : '' }])
})

test('another child with the same id is listed beside the one at work, and found again by the next import', async () => {
  const mine = child('u_default', '小明', 1)
  fill(data, { 'users.json': registry(mine), [`users/u_default/${homework}`]: '["小明"]' })
  fill(usb, {
    'users.json': registry(child('u_default', '小川', 2)),
    'settings.json': '{"nickname":"小川"}',
    [`users/u_default/${homework}`]: '["小川"]',
  })
  // Both children have the id u_default, but createdAt is 1 here and 2 in the backup, so they are
  // two people. The one at work also keeps the settings.
  expect(await importFrom(usb)).toEqual({ ok: true, path: usb, added: ['小川'], ownSettings: true })
  const { users, currentUser } = loadUsers()
  const { id } = users[1]!
  // The id is new and cannot be known in advance, so it is taken from the list before the rest is
  // compared.
  expect(users).toEqual([mine, { id, name: '用户2', nickname: '小川', createdAt: 2 }])
  expect([currentUser, getSettings().nickname]).toEqual(['u_default', '小明'])

  // The nickname has changed since, but createdAt is still 2. That has to be enough to find him
  // under his new id instead of adding a third child.
  fill(usb, {
    'users.json': registry(child('u_default', '川川', 2)),
    [`users/u_default/${homework}`]: '["后来"]',
  })
  // A child who is not at work keeps any homework that is here, so his table must go first for the
  // later one to come in.
  fs.rmSync(path.join(data, 'users', id, homework))
  // Also when only his folder is chosen.
  for (const chosen of [usb, path.join(usb, 'users/u_default')]) {
    expect(await importFrom(chosen)).toMatchObject({ ok: true, path: chosen })
    expect(loadUsers().users).toEqual([mine, { id, name: '用户2', nickname: '川川', createdAt: 2 }])
    expect(records()).toMatchObject({
      [`users/u_default/${homework}`]: '["小明"]',
      [`users/${id}/${homework}`]: '["后来"]',
    })
    fs.rmSync(path.join(data, 'users', id, homework))
  }
})

test('whoever is not at work keeps the homework that is here, also from an older backup of the same computer', async () => {
  const [sister, brother] = [child('u_default', '小满', 1), child('u2', '小川', 2)]
  const rows = (...ids: string[]) => JSON.stringify({ v: 1, data: ids.map((id) => assignment(id)) })
  const [hers, his] = [`users/u_default/${homework}`, `users/u2/${homework}`]
  const users = JSON.stringify({ users: [sister, brother], currentUser: 'u2' })
  fill(data, { 'users.json': users, [hers]: rows('a1', 'a2'), [his]: rows('b1', 'b2') })
  const photo = 'users/u_default/images/deleted.jpg'
  fill(usb, { 'users.json': users, [hers]: rows('a1', 'a0'), [his]: rows('b1'), [photo]: 'photo' })
  // The brother is at work and his table is replaced; of his b1 and b2 the backup lacks b2, hence
  // the count of 1. The sister is only reported as untouched.
  expect(await importFrom(usb)).toMatchObject({ ok: true, untouched: ['小满'], replaced: { count: 1 } })
  expect(records()).toMatchObject({ [hers]: rows('a1', 'a2'), [his]: rows('b1') })
  // Her folder is left alone as a whole. A photo that she deleted here must not return from the
  // backup either.
  expect(records()).not.toHaveProperty([photo])
})

test.each([
  ['has only talked keeps it', { role: 'user' }, '满满'],
  ['has done nothing yet gets what the backup has', undefined, undefined],
])('another child who %s', async (_, message, untouched) => {
  const users = [child('u_default', '小川', 1), child('u2', '满满', 2)]
  const chat = (...messages: unknown[]) => JSON.stringify({ messages })
  const hers = (text: string) => ({ 'users/u2/chat/session.json': text, 'users/u2/reward/ledger.json': '{}' })
  // One message of her own is enough to count as work. With an empty chat and an empty ledger she
  // counts as not having begun, and the backup may fill her folder.
  const here = hers(chat(...(message ? [message] : [])))
  fill(data, { 'users.json': registry(...users), ...here })
  const brought = {
    ...hers(chat({ role: 'user' }, { role: 'assistant' })),
    [`users/u2/${homework}`]: JSON.stringify({ v: 1, data: [assignment('a1')] }),
  }
  fill(usb, { 'users.json': registry(...users), ...brought })
  const reply = await importFrom(usb)
  expect(reply.ok && reply.untouched).toEqual(untouched && [untouched])
  expect(records()).toMatchObject(untouched ? here : brought)
})

test('a backup without a name replaces only the homework of the one at work', async () => {
  const [sister, brother] = [child('u_default', '小满', 1), child('u2', '', 2)]
  fill(data, {
    'users.json': JSON.stringify({ users: [sister, brother], currentUser: 'u2' }),
    [`users/u_default/${homework}`]: '["小满"]',
    [`users/u2/${homework}`]: '[]',
  })
  const theirs = { [`users/u_default/${homework}`]: '["旧电脑"]' }
  // Also where the list of users was lost.
  for (const list of [registry(child('u_default', '', 3)), '{}']) {
    fill(usb, { 'users.json': list, ...theirs })
    expect((await importFrom(usb)).ok).toBe(true)
    // The homework lies under u_default in the backup, but that id belongs to the sister here.
    // Without a name to go by it goes to u2, who is at work, and hers stays.
    expect(records()).toMatchObject({
      [`users/u_default/${homework}`]: '["小满"]',
      [`users/u2/${homework}`]: '["旧电脑"]',
    })
    // Empties his table again, so the second round starts like the first.
    fill(data, { [`users/u2/${homework}`]: '[]' })
  }
})

test('what this computer had and the backup lacks is told and kept, and what spoke of it joins no other homework', async () => {
  const home = path.join(data, 'users/u_default')
  // createdAt is given for each row because the id alone does not identify a homework: the same
  // number may have been used on two computers.
  const rows = (...made: [id: string, createdAt: number][]) =>
    JSON.stringify({ v: 1, data: made.map(([id, createdAt]) => assignment(id, { createdAt })) })
  const talk = (assignmentId: string) => JSON.stringify({ assignmentId, messages: [] })
  const files = {
    [homework]: rows(['a1', 1], ['a2', 2], ['a3', 3]),
    'kb/a1__map.json': talk('a1'),
    'kb/a2__map.json': talk('a2'),
    'kb/a3__map.json': talk('a3'),
  }
  fill(data, { 'users.json': registry(child('u_default', '', 1)) })
  fill(home, files)
  // Another homework has the number a2, and nothing has a3. What only the backup has may be somebody else's.
  fill(usb, {
    'users.json': registry(child('u_default', '', 9)),
    [`users/u_default/${homework}`]: rows(['a1', 1], ['a2', 9]),
    'users/u_default/wrongbook/index.json': '[]',
    'users/u_default/conversations/2026-11-05.json': '{}',
  })
  const reply = await importFrom(usb)
  // Two are gone: a3 is missing in the backup, and its a2 was created at 9 instead of 2, so it is
  // another homework under the same number. Only a1 agrees in both.
  expect(reply).toMatchObject({ ok: true, replaced: { count: 2 } })
  // The talk about the old a2 would attach itself to the new a2 and is taken away. That about a3
  // may stay, as no other homework has its number.
  expect(Object.keys(contents(path.join(home, 'kb')))).toEqual(['a1__map.json', 'a3__map.json'])

  // The way back, also from what has been added since.
  fill(home, { 'wrongbook/index.json.changes': 'more' })
  expect((await importFrom(reply.ok ? reply.replaced!.path : '')).ok).toBe(true)
  // What had come only with the backup is gone again, together with the changes added since; just
  // the emptied folders remain.
  expect(contents(home)).toEqual({ ...files, 'conversations/': '', 'wrongbook/': '' })
})

test('whoever goes back to a computer without homework is told of what he gives up', async () => {
  const users = registry(child('u_default', '', 1))
  const [table, settings] = [`users/u_default/${homework}`, JSON.stringify({ nickname: '' })]
  fill(data, { 'users.json': users, 'settings.json': settings })
  fill(usb, { 'users.json': users, [table]: JSON.stringify({ v: 1, data: [assignment('a1')] }) })
  // There was no homework here to lose, so the reply names no replaced data, and toEqual makes
  // sure of that.
  expect(await importFrom(usb)).toEqual({ ok: true, path: usb })
  // The earlier state is kept all the same. As the reply gives no path to it, the folder is found
  // by its name.
  const [before] = fs.readdirSync(data).filter((name) => name.startsWith('导入前的数据'))
  expect(await importFrom(path.join(data, before!))).toMatchObject({ ok: true, replaced: { count: 1 } })
  // Going back to a state without homework has to remove the table, not merely leave it because
  // the older data has none.
  expect(records()).not.toHaveProperty([table])
})

test('the settings stay where somebody has worked whom the backup does not know, and come to a new computer', async () => {
  const theirs = { nickname: '小川', stage: 'primary', subjects: ['语文'], providerV: 4 }
  fill(usb, {
    'users.json': registry(child('u_default', '小川', 2)),
    'settings.json': JSON.stringify(theirs),
    'kws/keywords.txt': '小川的',
  })
  fill(data, { 'users.json': registry(child('u_default', '小满', 1)), ...looked('users/u_default') })
  await saveSettings({ nickname: '小满', stage: 'senior' })
  // Looking around leaves a chat, a ledger and a log, but no work. The reply therefore has no
  // ownSettings, and those of the backup are used, except for the nickname.
  expect(await importFrom(usb)).toEqual({ ok: true, path: usb, added: ['小川'] })
  expect(getSettings()).toMatchObject({ ...theirs, nickname: '小满' })

  await saveSettings({ reward: { costStars: 5, prizes: ['去公园'] } })
  fill(data, { [`users/u_default/${homework}`]: '["小满"]', 'kws/keywords.txt': '小满的' })
  // Whoever has come with the first one is known to the second.
  fill(usb, { 'users.json': registry(child('u_default', '朵朵', 3)) })
  // By now there is homework here and prizes have been set, so the settings stay. The stick still
  // holds the settings and keywords of the first import, and neither may come in.
  expect(await importFrom(usb)).toMatchObject({ ok: true, ownSettings: true })
  expect(getSettings()).toMatchObject({ nickname: '小满', reward: { prizes: ['去公园'] } })
  expect(records()).toMatchObject({ 'kws/keywords.txt': '小满的' })
})

test('going back gives the brother his own name, and the next backup of his sister is not taken for his', async () => {
  const rows = (id: string) => JSON.stringify({ v: 1, data: [assignment(id)] })
  // JSON leaves out a key that is undefined, so the registry has a child without any nickname.
  const mine = { ...child('u_default', '', 1), nickname: undefined }
  fill(data, { 'users.json': registry(mine), [`users/u_default/${homework}`]: rows('his') })
  const sister = child('u_default', '小满', 2)
  const hers = { [`users/u_default/${homework}`]: rows('hers'), 'settings.json': '{"nickname":"小满"}' }
  fill(usb, {
    ...hers,
    'users.json': registry({ ...sister, name: '用户2' }, { ...child('u9', '朵朵', 3), name: '用户1' }),
  })
  // Nothing tells that it isn't his.
  const reply = await importFrom(usb)
  // Without a nickname here nothing contradicts the backup, so the sister's data takes the place
  // of his and his one homework is counted as replaced.
  expect(reply).toMatchObject({ replaced: { count: 1 }, added: ['朵朵'] })
  expect(getSettings().nickname).toBe('小满')

  const folder = reply.ok ? reply.replaced!.path : ''
  expect(await importFrom(folder)).toMatchObject({ ok: true })
  const { users } = loadUsers()
  // He gets his own entry back, with createdAt 1 and no nickname. 朵朵, who came with the other
  // import, stays and is 用户2, because 用户1 is his.
  expect(users.map(({ id, name, nickname, createdAt }) => [id, name, nickname, createdAt])).toEqual([
    ['u_default', '用户1', undefined, 1],
    ['u9', '用户2', '朵朵', 3],
  ])
  expect(getSettings().nickname).toBe('')
  expect(records()[`users/u_default/${homework}`]).toBe(rows('his'))

  // Somebody else at work would get it otherwise.
  fill(data, { 'users.json': JSON.stringify({ users, currentUser: 'u9' }) })
  const before = records()
  // The kept folder belongs to u_default while u9 is at work, so the reply names the user to
  // switch to instead of handing the homework to the wrong child.
  expect(refusal(await importFrom(folder))).toMatch(/切换到「用户1」/)
  expect(records()).toEqual(before)
})

test('damaged files keep no backup out but for its tables, and none takes the place of a whole one', async () => {
  const home = 'users/u_default'
  const files = Object.keys(looked(home))
  // The text breaks off in the middle of a string, so none of these files can be parsed.
  const half = Object.fromEntries(files.map((name) => [name, '{"messages":[{"ro']))
  fill(usb, {
    ...half,
    'settings.json': '{"nick',
    'users.json': '{"v":1,"us',
    [`${home}/${homework}`]: '["他"]',
  })
  fill(data, { 'users.json': registry(child('u_default', '', 1)), ...looked(home) })
  const reply = await importFrom(usb)
  // Sorted on both sides, so the order of the report does not matter; normalize turns the slashes
  // into those of the system.
  expect(reply.ok && reply.spoiled!.sort()).toEqual(
    [...files, 'settings.json', 'users.json'].map(path.normalize).sort(),
  )
  // The whole files here outlast their damaged counterparts, while the homework, which can be
  // read, still comes in.
  expect(records()).toMatchObject({ ...looked(home), [`${home}/${homework}`]: '["他"]' })
  // Now there is homework here that might be another child's.
  expect(refusal(await importFrom(usb))).toMatch(/users\.json 已经损坏/)
})

test('a backup comes in where the homework of this computer is damaged', async () => {
  const table = `users/u_default/${homework}`
  const users = registry(child('u_default', '', 1))
  const whole = JSON.stringify({ v: 1, data: [assignment('a1')] }, null, 2)
  // Cuts the table off before the first createdAt, so it is no longer valid JSON.
  fill(data, { 'users.json': users, [table]: whole.slice(0, whole.indexOf('"createdAt"')) })
  fill(usb, { 'users.json': users, [table]: JSON.stringify({ v: 1, data: [assignment('a2')] }) })
  // The homework that is given up is still counted, even though its table cannot be parsed any
  // more.
  expect(await importFrom(usb)).toMatchObject({ ok: true, replaced: { count: 1 } })
})

test('a backup holds the photos of the moment in which it ends', async () => {
  const photo = (name: string) => `users/u_default/images/${name}.jpg`
  fill(data, { 'users.json': '{}', [photo('a')]: 'a', [photo('b')]: 'b', [photo('c')]: 'c' })
  const percents: number[] = []
  const backup = await backupInto(usb, (percent) => {
    percents.push(percent)
    // An application that ended now would say so at its next start.
    expect(wasBackupCut()).toBe(true)
    // Only the first report changes the folder; later ones are just noted. One photo is deleted,
    // one altered and one added after the copying has started.
    if (percents.length > 1) return
    fs.rmSync(path.join(data, photo('a')))
    fill(data, { [photo('c')]: 'turned', [photo('d')]: 'd', 'users/u_default/favorites.json': '[]' })
  })
  // a.jpg is missing and c.jpg has its later content, so the backup has to compare itself with the
  // data again before it ends.
  expect(contents(backup.ok ? backup.path : '')).toEqual({
    'users.json': '{}',
    [photo('b')]: 'b',
    [photo('c')]: 'turned',
    [photo('d')]: 'd',
    'users/u_default/favorites.json': '[]',
  })
  expect([percents.at(-1), wasBackupCut()]).toEqual([100, false])
})

test('a whole backup passes for no cut one, though a scanner still holds what it was made of', async () => {
  fill(data, { 'users.json': '{}' })
  const remove = fs.promises.rm
  const removing = vi.spyOn(fs.promises, 'rm')
  const backup = await backupInto(usb, (percent) => {
    if (percent < 100) return
    const busy = Object.assign(new Error('busy'), { code: 'EBUSY' })
    // The first two attempts to remove backup.tmp are refused, at 2 and at 1, and the third goes
    // through. Removing any other file does not use up a refusal, as the name is checked first.
    let refusals = 2
    removing.mockImplementation((file, options) =>
      String(file).endsWith('backup.tmp') && refusals-- > 0 ? Promise.reject(busy) : remove(file, options),
    )
  })
  // If the backup gave up on that file, the next start would report a complete backup as cut off.
  expect([backup.ok, wasBackupCut()]).toEqual([true, false])
})

test('this computer keeps its keys where the backup has none that it can open, and always its addresses', async () => {
  const own = { llmApiKey: 'own-chat', voiceApiKey: 'own-voice', llmBaseUrl: 'https://own.test' }
  await saveSettings({ ...own, homework: { botId: 'own-bot', apiKey: 'own-mark' } })
  const foreign = { botId: 'their-bot', apiKey: '', baseUrl: 'https://their.test' }
  const brought = {
    voiceApiKey: 'dpapi:AAAA',
    llmBaseUrl: 'https://their.test',
    homework: foreign,
    ttsVoice: 'v',
  }
  fill(usb, { 'settings.json': JSON.stringify({ ...brought, llmApiKey: 'their-chat', providerV: 4 }) })
  expect((await importFrom(usb)).ok).toBe(true)
  // The chat key of the backup can be read and replaces the one here. The voice key cannot be
  // opened, so the own one stays, and the address stays although the backup brings another.
  expect(getSettings()).toMatchObject({ ...own, llmApiKey: 'their-chat', ttsVoice: 'v' })
  // The bot and its key belong together: as no key comes along, their-bot is not taken either.
  // toEqual also rules out their address.
  expect(getSettings().homework).toEqual({ botId: 'own-bot', apiKey: 'own-mark' })
})

test.each([
  ['is whole and alone in a backup', false],
  ['comes with its latest changes where the disk has no room to write it anew', true],
])('a large table %s, and an import leaves none of the later ones', async (_, isFull) => {
  const folder = path.join(data, 'users/u_default')
  setDataRoot(folder)
  // 1,500,000 characters of three bytes each make about 4.5 MB, which is large enough for a small
  // change to be written beside the table instead of into it.
  const rows = [assignment('a1', { description: '题'.repeat(1_500_000) }), assignment('a2')]
  fill(data, { 'users.json': '{}', [`users/u_default/${homework}`]: JSON.stringify({ v: 1, data: rows }) })
  const title = () => getAssignment('a2')!.title
  await patchAssignment('a2', { title: '在表里' })
  // The titles say where each change ends up: the first in the table, the second in the file
  // beside it. A backup of the table alone would miss the second.
  await patchAssignment('a2', { title: '在旁边' })
  const { open } = fs.promises
  // Only the new version of the table in the data folder finds no room. The backup then has to
  // take the old table together with its changes.
  vi.spyOn(fs.promises, 'open').mockImplementation((file, ...how) =>
    isFull && file === path.join(folder, `${homework}.tmp`)
      ? Promise.reject(Object.assign(new Error('ENOSPC'), { code: 'ENOSPC' }))
      : open(file, ...how),
  )
  const backup = await backupInto(usb)
  const dir = backup.ok ? backup.path : ''
  const files = fs.readdirSync(path.join(dir, 'users/u_default/assignments'))
  expect(files).toEqual(isFull ? ['index.json', 'index.json.changes'] : ['index.json'])

  // Leaves a later change beside the table, which the import has to get rid of.
  await patchAssignment('a2', { title: '后来的' })
  expect(title()).toBe('后来的')
  expect((await importFrom(dir)).ok).toBe(true)
  expect(title()).toBe('在旁边')
  // If the later changes were still there, they would be applied to the imported table and the
  // title would turn into 后来的 again.
  expect(fs.readdirSync(path.join(folder, 'assignments'))).toEqual(files)
})
