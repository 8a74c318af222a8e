import type { ChatMessage, Said } from '../../common/records/conversation'
import { FileBusy } from '../base/busy'
import { reportDamaged } from '../base/damaged'
import { copyAside, moveAside, readJsonFile, readJsonFileLater, type JsonRead } from '../base/files'
import { makeId } from '../base/ids'
import { toShape } from '../base/shape'
import { writeUserFile } from '../base/userFiles'
import { MESSAGE } from '../store/shapes'

/** Written into every file of a dialogue; readers take any version. */
export const STORE_VERSION = 2

export const newSessionId = () => makeId('c', 6)

/** A stored dialogue before its members are checked. */
export interface StoredSession {
  [key: string]: unknown
  messages: ChatMessage[]
}

type Dialogue = { id: string; updatedAt: number; messages: ChatMessage[] }

type SessionRead =
  | { state: 'ok'; value: StoredSession }
  | { state: 'missing' }
  /** `odd` parses but holds no message list. */
  | { state: 'odd' | 'damaged'; error?: Error }

/** Raises `FileBusy` while the file can't be read. */
export const readSessionFile = (file: string): SessionRead => asSession(readJsonFile(file))

function asSession(read: JsonRead): SessionRead {
  if (read.state !== 'ok') return read
  const value = read.value as Partial<StoredSession> | null
  return Array.isArray(value?.messages) ? { state: 'ok', value: value as StoredSession } : { state: 'odd' }
}

/**
 * What this process knows of a file: `seen` when it read or wrote the content itself, `missed` when it had to
 * answer without the content. What is saved after a miss was begun without knowing the older messages.
 */
const known = new Map<string, 'seen' | 'missed'>()

/** Reads a dialogue for its screen; damaged files are moved aside, and `problem` is told why nothing came. */
export function loadSession(
  file: string,
  problem: { odd: string; damaged: string },
): { state: 'ok'; value: StoredSession } | { state: 'missing' | 'odd' | 'kept' } {
  // Until the content has come.
  known.set(file, 'missed')
  const read = readSessionFile(file)
  if (read.state === 'ok') known.set(file, 'seen')
  else if (read.state === 'missing') known.delete(file)
  if (read.state === 'ok' || read.state === 'missing') return read
  if (read.state === 'odd') {
    console.warn(problem.odd)
    return { state: 'odd' }
  }
  console.warn(problem.damaged, read.error)
  reportDamaged(file)
  return setAside(file) ? { state: 'missing' } : { state: 'kept' }
}

/** What a dialogue holds, for whoever does not go on with it. */
export async function peekSession(file: string) {
  const read = asSession(await readJsonFileLater(file))
  return read.state === 'ok' ? sessionTimes(read.value) : null
}

/**
 * For lists out of many files: one that the disk can't read is passed over with a warning. Whoever waits for a busy one
 * begins anew.
 */
export async function unlessUnreadable<T>(
  read: () => T | Promise<T>,
  ...warning: string[]
): Promise<T | null> {
  try {
    return await read()
  } catch (error) {
    if (error instanceof FileBusy) throw error
    console.warn(...warning, error)
    return null
  }
}

/** Moves a file that its reader can't use out of the way; false when it had to stay. */
export function setAside(file: string): boolean {
  try {
    moveAside(file)
    return true
  } catch (error) {
    if (error instanceof FileBusy) throw error
    return false
  }
}

/**
 * Questions of earlier versions have no time and take that of their dialogue. They keep it from now on, or each new
 * question would move them to its day.
 */
export function withOwnTimes(raw: StoredSession): StoredSession {
  const at = timeOr(raw.updatedAt, timeOr(raw.createdAt, 0))
  if (!at) return raw
  const messages = raw.messages.map((message) =>
    message?.role === 'user' && !message.at ? { ...message, at } : message,
  )
  return { ...raw, messages }
}

/** The messages behind those that are stored already. */
function behindStored(file: string, session: Dialogue): object {
  const read = readSessionFile(file)
  if (read.state !== 'ok') return session
  known.set(file, 'seen')
  const ids = new Set(session.messages.map(({ id }) => id))
  const earlier = sessionTimes(withOwnTimes(read.value)).messages.filter(({ id }) => !ids.has(id))
  const { updatedAt, messages } = session
  return { ...session, ...read.value, v: STORE_VERSION, updatedAt, messages: [...earlier, ...messages] }
}

/** Replaces a dialogue whole. Content that this process never saw is kept in a copy, or the save fails. */
export async function saveSession(
  file: string,
  given: Dialogue,
  said: Said<object> = {},
  write = writeUserFile,
): Promise<void> {
  const session = said.behindStored ? behindStored(file, given) : given
  if (known.get(file) !== 'seen') {
    const standing = readSessionFile(file)
    const lost = standing.state === 'ok' ? known.get(file) === 'missed' : standing.state !== 'missing'
    if (lost) copyAside(file)
    // Also when the write fails: every further try would leave one more copy.
    known.set(file, 'seen')
  }
  await write(file, JSON.stringify({ v: STORE_VERSION, ...session }, null, 2))
}

export const textOr = (value: unknown, fallback: string): string =>
  typeof value === 'string' && value ? value : fallback

export const timeOr = (value: unknown, fallback: number): number =>
  typeof value === 'number' && value ? value : fallback

/** The members that every dialogue has, with what is missing filled in. */
export function sessionTimes(raw: { createdAt?: unknown; updatedAt?: unknown; messages?: unknown }) {
  const now = Date.now()
  return {
    createdAt: timeOr(raw.createdAt, now),
    updatedAt: timeOr(raw.updatedAt, now),
    messages: toShape(raw.messages, [MESSAGE]) as ChatMessage[],
  }
}
