import fs from 'node:fs'
import path from 'node:path'
import type { InboxItem } from '../../common/records/parent'
import { isRecord } from '../../common/settings/normalize'
import { inDataRoot, machineRoot } from '../base/dataRoot'
import { inLine } from '../base/inLine'
import { readJsonFile, replaceJsonLater, type JsonRead } from '../base/files'
import { membersTo, type MembersOf } from '../base/shape'
import { baseName, isFile } from '../base/userFiles'

/** The folder of the files that parents sent to the current user; it exists afterwards if that is possible. */
export function inboxDir(): string {
  const dir = inDataRoot('parent-inbox')
  if (fs.existsSync(dir)) return dir
  // Earlier versions kept one inbox for the whole machine.
  const old = path.join(machineRoot(), 'parent-inbox')
  try {
    fs.mkdirSync(path.dirname(dir), { recursive: true })
    if (fs.existsSync(old)) fs.renameSync(old, dir)
  } catch {
    // It stays where it is; the user starts with an empty inbox.
  }
  try {
    fs.mkdirSync(dir, { recursive: true })
  } catch {
    // The download that needs the folder fails and is repeated.
  }
  return dir
}

export const inboxFilePath = (name: string): string => path.join(inboxDir(), baseName(name))

export function inboxFileExists(name: string): boolean {
  return isFile(inboxFilePath(name))
}

export interface InboxEntry {
  fileName: string
  note: string
  mime: string
  /** When the parent sent it, and when it was here. */
  createdAt: number
  savedAt: number
}

const SHAPE = {
  fileName: 'text',
  note: 'text',
  mime: 'text',
  createdAt: 'number',
  savedAt: 'number',
} as const satisfies MembersOf<InboxEntry>

type InboxMeta = Record<string, InboxEntry>

const metaFile = () => path.join(inboxDir(), 'meta.json')

const metaOf = (read: JsonRead) =>
  (read.state === 'ok' && isRecord(read.value) ? read.value : {}) as InboxMeta

const loadInboxMeta = () => metaOf(readJsonFile(metaFile()))

/** Reads, changes and writes in one go: polls and pages change the same file. Answers whether it is stored. */
async function changeInboxMeta(change: (meta: InboxMeta) => void): Promise<boolean> {
  try {
    await inLine('parent-inbox', async () => {
      const read = readJsonFile(metaFile())
      const meta = metaOf(read)
      change(meta)
      await replaceJsonLater(metaFile(), meta, read)
    })
    return true
  } catch (error) {
    console.warn('[parentLink] 收件元数据落盘失败', error)
    return false
  }
}

export const inboxPath = (id: number, fileName: string): string =>
  inboxFilePath(`${id}-${baseName(fileName)}`)

/** From here on the pages list the file, if the answer is true. */
export const noteReceived = (id: number, entry: InboxEntry): Promise<boolean> =>
  changeInboxMeta((meta) => (meta[id] = entry))

/** The entry and the place of a received file, whether it still lies there or not. */
export function findReceived(id: number): { path: string; fileName: string } | null {
  const fileName = loadInboxMeta()[id]?.fileName
  return typeof fileName === 'string' ? { path: inboxPath(id, fileName), fileName } : null
}

/** What the parents sent, oldest id first. Files that somebody deleted by hand leave the list for good. */
export function listInbox(): InboxItem[] {
  const items: InboxItem[] = []
  const gone: number[] = []
  const entries = Object.entries(loadInboxMeta()).map(([key, entry]) => ({ id: Number(key), entry }))
  for (const { id, entry } of entries.sort((a, b) => a.id - b.id)) {
    if (!Number.isInteger(id) || typeof entry?.fileName !== 'string') continue
    const { fileName, note = '', mime = '', createdAt = 0, savedAt } = membersTo(entry, SHAPE)
    const file = inboxPath(id, fileName)
    try {
      if (fs.statSync(file, { throwIfNoEntry: false })) {
        items.push({ id, fileName, note, mime, createdAt, savedAt, path: file })
      } else gone.push(id)
    } catch {
      // Nobody can tell at the moment, so the entry stays.
    }
  }
  if (gone.length) void changeInboxMeta((meta) => gone.forEach((id) => delete meta[id]))
  return items
}
