import path from 'node:path'
import type { UserEntry } from '../../common/records/shell'
import { isRecord } from '../../common/settings/normalize'
import { readJsonFile } from '../base/files'
import { adoptSettings } from '../settings/adopt'
import type { StoredSettings } from '../settings/file'
import { mergeUsers } from '../users/merge'
import { isSafeUid, NICKNAME_MAX, normalizeUsers, recordOfUsers, type UserState } from '../users/registry'
import type { Layout } from './layout'

/* The two records of the whole computer, which an import merges with the present ones. */

const NAMES = ['settings.json', 'users.json']

/** One that is damaged in the backup and good here, as a path. */
export function spoiledRecord(dir: string, root: string): string | undefined {
  const stateOf = (folder: string, name: string) => readJsonFile(path.join(folder, name)).state
  const name = NAMES.find((one) => stateOf(root, one) === 'ok' && stateOf(dir, one) === 'damaged')
  return name && path.join(dir, name)
}

const recordOf = (file: string): StoredSettings | undefined => {
  const read = readJsonFile(file)
  return read.state === 'ok' && isRecord(read.value) ? read.value : undefined
}

/** The users of a folder. The settings hold the nickname of the one at work, and often have it first. */
export function usersOf(dir: string): UserState {
  const { users, currentUser } = normalizeUsers(recordOf(path.join(dir, 'users.json')))
  const nickname = nicknameIn(dir)
  return {
    // An id becomes a folder's name here.
    users: users
      .filter(({ id }) => isSafeUid(id))
      .map((user) => named(user, user.id === currentUser && nickname)),
    currentUser,
  }
}

export const nicknameIn = (dir: string): string => textOf(recordOf(path.join(dir, 'settings.json'))?.nickname)

const textOf = (value: unknown) => (typeof value === 'string' ? value.trim().slice(0, NICKNAME_MAX) : '')

const named = (user: UserEntry, nickname: string | false): UserEntry =>
  nickname && !user.nickname ? { ...user, nickname } : user

export interface Merged {
  /** By their names. The list of users is there also when nothing changes: what is put aside then says whose it was. */
  records: Record<string, object>
  /** Who came to this computer. */
  added: string[]
}

export function mergeRecords(dir: string, known: UserState, { brought, places }: Layout): Merged {
  const users = brought.users.length > 0 ? mergeUsers(known, brought, places) : known
  const stored = recordOf(path.join(dir, 'settings.json'))
  const me = users.users.find(({ id }) => id === users.currentUser)
  // Settings without users are those of a version that knew one only.
  const nickname = me?.nickname || (brought.users.length === 0 && textOf(stored?.nickname)) || ''
  const next = { ...users, users: users.users.map((user) => named(user, user === me && nickname)) }
  const added = next.users.filter((user) => !known.users.some(({ id }) => id === user.id))
  return {
    records: {
      ...(next.users.length > 0 && { 'users.json': recordOfUsers(next) }),
      ...(stored && { 'settings.json': { ...adoptSettings(stored), nickname } }),
    },
    added: known.users.length > 0 ? added.map((user) => user.nickname || user.name) : [],
  }
}
