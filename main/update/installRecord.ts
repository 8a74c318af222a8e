/*
 * Keeps the history of versions that were started on this machine in one JSON file. At startup
 * checkAndRecordStartup has recordStartup compare the running version with the last entry, and a
 * difference is appended by writing the whole list again. Failures end as warnings, so a start
 * never fails because of its history.
 */
import path from 'node:path'
import type { InstallRecordEntry } from '../../common/records/shell'
import { FileBusy, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile, replaceJsonLater, type JsonRead } from '../base/files'

const FILE_VER = 1

const recordFile = () => path.join(machineRoot(), 'install-record.json')

function isEntry(value: unknown): value is InstallRecordEntry {
  const { version, action, ts } = (value ?? {}) as Partial<Record<keyof InstallRecordEntry, unknown>>
  return (
    typeof version === 'string' && (action === 'install' || action === 'update') && typeof ts === 'number'
  )
}

/**
 * A file that is absent, unreadable or of another shape counts as an empty history.
 */
function entriesOf(read: JsonRead): InstallRecordEntry[] {
  const file = (read.state === 'ok' ? read.value : null) as { records?: unknown } | null
  return Array.isArray(file?.records) ? file.records.filter(isEntry) : []
}

/** What was installed when, oldest first. */
export const loadInstallRecord = (): InstallRecordEntry[] => entriesOf(readJsonFile(recordFile()))

async function appendInstallRecord(version: string, action: InstallRecordEntry['action']): Promise<void> {
  try {
    const read = readJsonFile(recordFile())
    const records = [...entriesOf(read), { version, action, ts: Date.now() }]
    await replaceJsonLater(recordFile(), { v: FILE_VER, records }, read)
  } catch (error) {
    // Handed up to whenFree, which wraps the whole step; swallowed here, a busy file would look
    // like a written one.
    if (error instanceof FileBusy) throw error
    console.warn('[installRecord] 写安装记录失败：', error)
  }
}

/** Notes a first installation or a change of version; repeated starts of one version leave one entry. */
export async function checkAndRecordStartup(version: string): Promise<void> {
  try {
    await whenFree(() => recordStartup(version))
  } catch (error) {
    console.warn('[installRecord] 启动版本检查失败：', error)
  }
}

async function recordStartup(version: string): Promise<void> {
  const last = loadInstallRecord().at(-1)
  if (last?.version === version) return
  // With no valid entry before it, a version counts as a first installation.
  await appendInstallRecord(version, last ? 'update' : 'install')
}
