import path from 'node:path'
import { app } from 'electron'
import { whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { appendEntries, monthOf, namesIn, newestEntries } from '../base/entryFiles'
import { readText, writeLater } from '../base/files'

type UsageKind = 'install' | 'startup' | 'running'

interface UsageEntry {
  at: number
  /** The computer's device id. */
  machineCode: string
  appVersion?: string
  nickname?: string
}

export const RUN_INTERVAL_MS = 30 * 60 * 1000

const folder = () => path.join(machineRoot(), 'usagelog')
const installedFile = () => path.join(folder(), '.installed')

/** Adds an entry; a failure loses only the entry. Answers whether it was stored. */
export async function appendUsage(kind: UsageKind, entry: UsageEntry): Promise<boolean> {
  try {
    const name = kind === 'install' ? 'install.json' : `${kind}-${monthOf(entry.at)}.json`
    await appendEntries(path.join(folder(), name), [entry])
    return true
  } catch (error) {
    console.warn('[usageLog] 写使用日志失败：', error)
    return false
  }
}

/** Records a version the first time that it starts on this computer. */
export async function logInstall(machineCode: string): Promise<void> {
  const appVersion = app.getVersion()
  if ((await whenFree(() => readText(installedFile())))?.trim() === appVersion) return
  // The mark comes last: an entry that is there twice is harmless, a missing one is not.
  if (!(await appendUsage('install', { at: Date.now(), machineCode: machineCode || '', appVersion }))) return
  try {
    await writeLater(installedFile(), appVersion)
  } catch (error) {
    console.warn('[usageLog] 写安装标记失败：', error)
  }
}

const moment = (machineCode: string, nickname: string): UsageEntry => ({
  at: Date.now(),
  machineCode: machineCode || '',
  nickname: (nickname || '').trim(),
})

export async function logStartup(machineCode: string, nickname: string): Promise<void> {
  await appendUsage('startup', moment(machineCode, nickname))
}

async function logRunning(machineCode: string, nickname: string): Promise<void> {
  await appendUsage('running', moment(machineCode, nickname))
}

type Who = { machineCode: string; nickname: string }

/** Notes from time to time that the application runs; answers the function that stops it. */
export function startRunningHeartbeat(
  resolve: () => Who | Promise<Who>,
  intervalMs = RUN_INTERVAL_MS,
): () => void {
  const tick = async () => {
    try {
      const { machineCode, nickname } = await resolve()
      await logRunning(machineCode, nickname)
    } catch (error) {
      console.warn('[usageLog] 写运行日志失败：', error)
    }
  }
  const timer = setInterval(() => void tick(), intervalMs > 0 ? intervalMs : RUN_INTERVAL_MS)
  timer.unref()
  return () => clearInterval(timer)
}

/** The file names of a kind, oldest first. */
export function filesOf(kind: UsageKind): string[] {
  return namesIn(
    folder(),
    kind === 'install' ? /^install\.json$/ : new RegExp(`^${kind}-\\d{4}-\\d{2}\\.json$`),
  )
}

export function loadUsage(kind: UsageKind, limit = 0): UsageEntry[] {
  return newestEntries(folder(), filesOf(kind), limit) as UsageEntry[]
}
