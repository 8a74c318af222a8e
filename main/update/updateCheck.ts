/*
 * Asks the release feed for its newest version and turns the answer, or whatever went wrong, into
 * one result for the caller. Without a usable address no request is made. Otherwise fetchLatest
 * gets the answer, checkForUpdate takes over the fields that are text and compares the versions,
 * and friendlyError words what was thrown.
 */
import { app } from 'electron'
import type { UpdateCheckResult } from '../../common/records/shell'
import { errorText } from '../base/log'
import { dismiss } from '../services/fetchHere'
import { limitRequest } from '../services/limitRequest'
import { isRetryableError } from '../services/retry'
import { hasFeed, isUnreadable, LATEST_URL, NO_FEED, UNREADABLE } from './feed'
import { compareVersions } from './versionCompare'

const FETCH_TIMEOUT_MS = 8000

const text = (value: unknown): string | null => (typeof value === 'string' ? value : null)

/** Compares the newest released version with the running one; changes nothing and never fails. */
export async function checkForUpdate(): Promise<UpdateCheckResult> {
  // Every failure returns a copy of this with an error added, so hasUpdate is never true beside an
  // error.
  const nothing: UpdateCheckResult = {
    currentVersion: app.getVersion(),
    latestVersion: null,
    hasUpdate: false,
    downloadUrl: null,
    releaseNotes: null,
    releaseDate: null,
  }
  if (!hasFeed) return { ...nothing, error: NO_FEED }
  try {
    const response = await fetchLatest()
    if (!response.ok) {
      dismiss(response)
      return { ...nothing, error: `检查更新失败：网络返回 ${response.status}` }
    }
    // An answer of plain null is valid JSON; the empty object lets it end as a missing version.
    const latest = ((await response.json()) ?? {}) as Record<string, unknown>
    const version = text(latest.version)?.trim()
    if (!version) return { ...nothing, error: '检查更新失败：版本信息缺失' }
    return {
      currentVersion: nothing.currentVersion,
      latestVersion: version,
      hasUpdate: compareVersions(version, nothing.currentVersion) > 0,
      downloadUrl: text(latest.downloadUrl),
      releaseNotes: text(latest.releaseNotes),
      releaseDate: text(latest.releaseDate),
    }
  } catch (error) {
    // A body that is not JSON lands here too, since json() rejects within the try.
    return { ...nothing, error: friendlyError(errorText(error).trim()) }
  }
}

/** The limit covers the wait for the answer only: on a slow line its text may take longer. */
async function fetchLatest(): Promise<Response> {
  const { signal, release } = limitRequest(FETCH_TIMEOUT_MS)
  try {
    return await fetch(LATEST_URL, { headers: { Accept: 'application/json' }, signal })
  } finally {
    // Stops the limit once the headers are there, or after a failure, so it can't cut off the
    // reading of the body.
    release()
  }
}

/**
 * The first match wins: a message that names a timeout is not blamed on the connection.
 */
function friendlyError(message: string): string {
  if (!message) return '检查更新失败：未收到响应'
  if (/aborted|timeout|AbortError/i.test(message)) return '检查更新失败：请求超时，请稍后再试'
  if (/ENOTFOUND|ERR_NAME|ERR_NETWORK|ERR_INTERNET/i.test(message) || isRetryableError(message)) {
    return '检查更新失败：网络连接异常，请检查网络后重试'
  }
  return `检查更新失败：${isUnreadable(message) ? UNREADABLE : message}`
}
