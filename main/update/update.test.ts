/*
 * Drives the check, the download and the installation against a release feed that runs locally,
 * with real files in a temporary folder. Each test gets its own feed and folder, and useFeed then
 * loads the update modules anew for that address. A test first changes the fields of the feed,
 * then calls through update and looks at the result, at the installers on the disk and at quit.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type * as UpdateCheck from './updateCheck'
import type * as Updater from './updater'
import { startReleaseFeed, type ReleaseFeed } from '../../test/services/feed'

let dir: string
let feed: ReleaseFeed
beforeEach(async () => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'update-'))
  feed = await startReleaseFeed()
  await useFeed(feed.feedUrl)
})
afterEach(async () => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
  await feed.close()
  fs.rmSync(dir, { recursive: true, force: true })
})

/**
 * Filled again by each useFeed, so tests must call through this variable and not keep a function
 * from before.
 */
let update: typeof Updater & typeof UpdateCheck
let quit: ReturnType<typeof vi.fn>

/** The address is fixed when the modules load, as in a build. */
async function useFeed(url: string) {
  vi.stubEnv('RELEASE_FEED', url)
  // This also drops the client that the updater module holds, so no test can install what another
  // one has downloaded.
  vi.resetModules()
  // The update modules import electron after the reset, so the folder and quit are set on what the
  // import gives now, before those modules load.
  const { app: fresh } = await import('electron')
  fresh.setPath('userData', dir)
  quit = vi.fn()
  Object.assign(fresh, { quit })
  update = { ...(await import('./updater')), ...(await import('./updateCheck')) }
}

/**
 * The client keeps its downloads somewhere below userData in runs that are not packaged, hence the
 * search through all subfolders.
 */
const installers = () =>
  (fs.readdirSync(dir, { recursive: true }) as string[]).filter((name) => name.endsWith('.exe'))

test('the check tells of a newer version only', async () => {
  // The spaces around the version must go, and a downloadUrl that is no text must come back as
  // null.
  feed.latest = { version: ' 99.1.0 ', releaseNotes: '新功能', downloadUrl: 5 }
  expect(await update.checkForUpdate()).toEqual({
    currentVersion: app.getVersion(),
    latestVersion: '99.1.0',
    hasUpdate: true,
    downloadUrl: null,
    releaseNotes: '新功能',
    releaseDate: null,
  })
  // The same version and an older one are no update, yet the result still names what the feed
  // offers.
  for (const version of [app.getVersion(), '0.9.9']) {
    feed.latest = { version }
    expect(await update.checkForUpdate()).toMatchObject({ hasUpdate: false, latestVersion: version })
  }
})

// A number is the status with which the feed answers, an object its content. The blank version is
// empty once trimmed and counts as missing.
test.each([
  [404, '检查更新失败：网络返回 404'],
  [{ version: ' ' }, '检查更新失败：版本信息缺失'],
])('a feed that answers %j', async (latest, error) => {
  feed.latest = latest
  expect(await update.checkForUpdate()).toMatchObject({ error, hasUpdate: false, latestVersion: null })
})

// Check and download read different files with different parsers, so isUnreadable has to recognise
// the complaints of both.
test('a login page in the place of the feed is named as what it is', async () => {
  feed.loginPage = '<!doctype html><title>Login</title><p>version: 1</p>'
  const inVain = expect.stringContaining('请先在浏览器里登录这个网络') as string
  expect((await update.checkForUpdate()).error).toEqual(inVain)
  expect(await update.downloadAppUpdate()).toEqual({ ok: false, error: inVain })
})

// The two messages begin differently, as each module has its own friendlyError; only their common
// end is compared.
test.each(['before', 'within'] as const)('a connection that ends %s the answer', async (breaks) => {
  feed.breaks = breaks
  const lost = expect.stringContaining('失败：网络连接异常，请检查网络后重试') as string
  expect((await update.checkForUpdate()).error).toEqual(lost)
  expect(await update.downloadAppUpdate()).toEqual({ ok: false, error: lost })
})

test('a feed that does not answer is given up', async () => {
  feed.latest = null
  // Kept before the spy is set, or the replacement would call itself without end.
  const real = setTimeout
  // Only the wait of 8000 ms, the limit in updateCheck, shrinks to 50 ms; other timers keep their
  // time. Whoever changes that limit must change the number here, or the test waits for the full
  // time.
  vi.spyOn(globalThis, 'setTimeout').mockImplementation(((run: () => void, ms?: number) =>
    real(run, ms === 8000 ? 50 : ms)) as typeof setTimeout)
  expect((await update.checkForUpdate()).error).toBe('检查更新失败：请求超时，请稍后再试')
})

test('a build without a feed says so instead of blaming the network', async () => {
  // A host ending in .example turns hasFeed off. It is computed on import, so the modules have to
  // be loaded once more.
  await useFeed('https://pelomi.example/releases/')
  const error = '这一版没有设置更新地址，不能自动检查和下载更新'
  expect((await update.checkForUpdate()).error).toBe(error)
  expect(await update.downloadAppUpdate()).toEqual({ ok: false, error })
})

test('a feed that cannot be reached', async () => {
  // The cleanup closes the feed a second time, so close has to bear being called twice.
  await feed.close()
  expect((await update.checkForUpdate()).error).toBe('检查更新失败：网络连接异常，请检查网络后重试')
})

// The installer here is a shell script, which Windows could not run.
test.skipIf(process.platform === 'win32')(
  'a downloaded installer is run silently, and the application quits',
  async () => {
    const ran = path.join(dir, 'ran')
    // Both fields get the script, so that what is sent matches what the feed promises. The script
    // writes its arguments to another name and then renames the file, so the wait below never
    // reads half a line.
    feed.installer = feed.served = Buffer.from(`#!/bin/sh\necho "$@" > ${ran}.tmp && mv ${ran}.tmp ${ran}\n`)
    // A watcher that throws must not spoil the download.
    const progress = vi.fn(() => {
      throw new Error('the window has closed')
    })
    expect(await update.downloadAppUpdate(progress)).toEqual({ ok: true, version: '99.1.0' })
    expect(progress).toHaveBeenCalledWith(
      expect.objectContaining({ percent: 100, total: feed.installer.length }),
    )
    expect(installers()).toHaveLength(1)
    // Refused for the platform alone. That happens before the client is given up, so the download
    // stays usable for the next attempt.
    expect(await update.installAppUpdate()).toBe(false)

    vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
    // Electron sets this property and plain Node does not; the Windows updater builds a path from
    // it.
    Object.assign(process, { resourcesPath: dir })
    // The downloaded file may not be executed yet, so the system refuses to start it.
    expect(await update.installAppUpdate(), 'refused by the system').toBe(false)
    expect(quit).not.toHaveBeenCalled()

    // The refused attempt has used up the client, so only another download makes installing
    // possible again.
    expect(await update.downloadAppUpdate()).toMatchObject({ ok: true })
    fs.chmodSync(path.join(dir, installers()[0]!), 0o755)
    expect(await update.installAppUpdate()).toBe(true)
    await vi.waitFor(() => expect(fs.readFileSync(ran, 'utf8')).toBe('--updated /S --force-run\n'))
    await vi.waitFor(() => expect(quit).toHaveBeenCalledOnce())
  },
)

// The changes are functions because the feed exists only once beforeEach has run. The damaged file
// keeps its length, so only the digest can give it away.
test.each<[string, () => void, RegExp]>([
  ['damaged', () => (feed.served = Buffer.alloc(feed.installer.length, 'x')), /文件校验不一致/],
  ['missing', () => (feed.served = null), /还没有可用的安装文件/],
  ['no newer version', () => (feed.version = app.getVersion()), /已经是最新版本/],
  ['an older version', () => (feed.version = '0.9.9'), /已经是最新版本/],
])('%s: nothing is left that could be installed', async (_name, spoil, error) => {
  spoil()
  // Posing as Windows gets installAppUpdate past its platform check, so that the false below comes
  // from having nothing to install.
  vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  expect(await update.downloadAppUpdate()).toEqual({
    ok: false,
    error: expect.stringMatching(error) as string,
  })
  expect(installers()).toEqual([])
  expect(await update.installAppUpdate()).toBe(false)
  expect(quit).not.toHaveBeenCalled()
})
