import path from 'node:path'
import type { UserEntry } from '../../common/records/shell'
import { isRecord } from '../../common/settings/normalize'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile } from '../base/files'
import { adoptSettings } from '../settings/adopt'
import type { StoredSettings } from '../settings/file'
import { goBackTo, mergeUsers } from '../users/merge'
import { isSafeUid, NICKNAME_MAX, normalizeUsers, recordOfUsers, type UserState } from '../users/registry'
import { cameFor } from './exchange'
import type { Layout } from './layout'
import { isOwnPast } from './rules'

/* The two records of the whole computer, which an import merges with the present ones. */

export const damagedRecords = (dir: string): string[] =>
  ['settings.json', 'users.json'].filter((name) => readJsonFile(path.join(dir, name)).state === 'damaged')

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
  /** By their names. Both are there also when nothing changes: what is put aside then says how it was. */
  records: Record<string, object>
  /** Who came to this computer. */
  added: string[]
}

export function mergeRecords(dir: string, known: UserState, { trees, brought, places }: Layout): Merged {
  const users = isOwnPast(dir) ? goBackTo(brought, known) : mergeUsers(known, brought, places)
  const read = (folder: string) => recordOf(path.join(folder, 'settings.json'))
  // Those that came where there were none go back to none.
  const none = cameFor(dir).includes('settings.json') ? {} : undefined
  const isForAll = trees.some(({ target }) => target === machineRoot())
  const stored: StoredSettings | undefined = isForAll ? (read(dir) ?? none) : undefined
  const me = users.users.find(({ id }) => id === users.currentUser)
  // Settings without users are those of a version that knew one only.
  const nickname = me?.nickname || (places.size === 0 && textOf(stored?.nickname)) || ''
  const next = { ...users, users: users.users.map((user) => named(user, user === me && nickname)) }
  const added = next.users.filter((user) => !known.users.some(({ id }) => id === user.id))
  const settings = stored ? adoptSettings(stored) : read(machineRoot())
  return {
    records: {
      ...(next.users.length > 0 && { 'users.json': recordOfUsers(next) }),
      ...((settings || nickname) && { 'settings.json': { ...settings, nickname } }),
    },
    added: known.users.length > 0 ? added.map((user) => user.nickname || user.name) : [],
  }
}
