import { setImmediate } from 'node:timers/promises'
import { app } from 'electron'
import type { NsisUpdater } from 'electron-updater'
import type { UpdateDownloadResult, UpdateProgress } from '../../common/records/shell'
import { errorText } from '../base/log'
import { isRetryableError } from '../services/retry'
import { hasFeed, isUnreadable, NO_FEED, UNREADABLE } from './feed'

type OnProgress = (progress: UpdateProgress) => void

let onProgressNow: OnProgress | undefined
let client: NsisUpdater | undefined

/** Loaded when it is first needed, since most runs never update. */
async function getClient(): Promise<NsisUpdater> {
  const { createClient } = await import('./client')
  if (client) return client
  client = createClient()
  client.on('download-progress', ({ percent, transferred, total, bytesPerSecond }) => {
    const whole = Math.min(100, Math.max(0, Math.round(percent)))
    try {
      onProgressNow?.({ percent: whole, transferred, total, bytesPerSecond })
    } catch {
      // Whoever watches must not stop the download.
    }
  })
  return client
}

/** Downloads the newest version; done only when the whole installer is on the disk and its digest is right. */
export async function downloadAppUpdate(onProgress?: OnProgress): Promise<UpdateDownloadResult> {
  if (!hasFeed) return { ok: false, error: NO_FEED }
  const before = onProgressNow
  onProgressNow = onProgress
  try {
    const updater = await getClient()
    const found = await updater.checkForUpdates()
    if (!found?.updateInfo?.version) return { ok: false, error: '下载更新失败：版本信息缺失' }
    if (!found.isUpdateAvailable) return { ok: false, error: '现在用的已经是最新版本，不需要下载' }
    await updater.downloadUpdate()
    return { ok: true, version: String(found.updateInfo.version) }
  } catch (error) {
    return { ok: false, error: friendlyError(errorText(error).trim()) }
  } finally {
    onProgressNow = before
  }
}

function friendlyError(message: string): string {
  if (!message) return '下载更新失败：未收到响应'
  if (/\b404\b|ENOENT|Cannot find|not found/i.test(message)) {
    return '下载更新失败：更新服务器上还没有可用的安装文件，请稍后再试或手动下载'
  }
  if (/AbortError|ENOTFOUND|ERR_/i.test(message) || isRetryableError(message)) {
    return '下载更新失败：网络连接异常，请检查网络后重试'
  }
  if (/sha512|checksum|integrity/i.test(message)) {
    return '下载更新失败：文件校验不一致，请重试；仍失败请手动下载安装包'
  }
  return `下载更新失败：${isUnreadable(message) ? UNREADABLE : message}`
}

/** Runs the downloaded installer silently and quits; the installer starts the new version. */
export async function installAppUpdate(): Promise<boolean> {
  const updater = client
  if (process.platform !== 'win32' || !updater) return false
  // One client tries only once.
  client = undefined
  let isRefused = false
  updater.once('error', () => (isRefused = true))
  if (!updater.install(true, true)) return false
  // The client tells only afterwards that Windows didn't start the installer.
  await setImmediate()
  if (isRefused) return false
  app.quit()
  return true
}
