import fs from 'node:fs'
import path from 'node:path'
import type { CreateUserReply, UserEntry } from '../../common/records/shell'
import { FileBusy, reach } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile, replaceJson, replaceJsonLater, type JsonRead } from '../base/files'
import { makeId } from '../base/ids'
import { errorText, logLine } from '../base/log'
import {
  DEFAULT_UID,
  isSafeUid,
  nextUserName,
  NICKNAME_MAX,
  normalizeUsers,
  recordOfUsers,
  safeUid,
  uidTime,
  type UserState,
} from './registry'

export const MAX_USERS = 2

/** The folders that single-user versions kept at the top of the machine's folder. */
export const USER_DIRS = [
  'conversations',
  'assignments',
  'wrongbook',
  'askbag',
  'jobs',
  'knowledge',
  'images',
  'uploads',
  'kb',
  'report',
  'chat',
  'oplog',
]

const registryFile = () => path.join(machineRoot(), 'users.json')

const userDir = (uid: string): string => path.join(machineRoot(), 'users', uid)

function readRegistry(): { read: JsonRead; state: UserState } {
  const read = readJsonFile(registryFile())
  return { read, state: normalizeUsers(read.state === 'ok' ? read.value : null) }
}

export function loadUsers(): UserState {
  return readRegistry().state
}

export const listUsers = loadUsers

/** For the start, during which nothing else may happen. */
export const saveUsers = (state: UserState): void => replaceJson(registryFile(), recordOfUsers(state))

const change = (state: UserState, read: JsonRead): Promise<void> =>
  replaceJsonLater(registryFile(), recordOfUsers(state), read)

/**
 * Makes sure that the registry and the current user's folder exist, and answers that folder. Runs once at
 * start-up before any store is touched: a store that wrote first would keep older data from moving in. Raises when
 * the registry can't be read: it may name another pupil, and nobody's folder may be guessed.
 */
export function ensureUserLayout(defaultNickname = ''): string {
  const state = loadUsers()
  try {
    return ensureFolder(state.users.length === 0 ? migrateLegacy(defaultNickname).id : state.currentUser)
  } catch (error) {
    if (error instanceof FileBusy) throw error
    logLine('users', `⚠️ 用户布局初始化失败，退回机器根：${errorText(error)}`)
    return machineRoot()
  }
}

function ensureFolder(uid: string): string {
  const dir = userDir(safeUid(uid))
  fs.mkdirSync(dir, { recursive: true })
  return dir
}

/**
 * First start of the per-user layout: moves the data of a single-user version into the first user's folder.
 * When the registry was lost, the pupils whose folders still lie under `users` are listed again.
 */
function migrateLegacy(defaultNickname = ''): UserEntry {
  const target = ensureFolder(DEFAULT_UID)
  let moved = 0
  for (const dir of USER_DIRS) {
    const from = path.join(machineRoot(), dir)
    const to = path.join(target, dir)
    if (!fs.statSync(from, { throwIfNoEntry: false })?.isDirectory() || fs.existsSync(to)) continue
    try {
      reach(from, () => fs.renameSync(from, to))
      moved++
    } catch (error) {
      if (error instanceof FileBusy && !error.isInVain()) throw error
      logLine('users', `⚠️ 迁移 ${dir} 失败（保留在原处，不影响使用）：${errorText(error)}`)
    }
  }
  const others = strandedUsers()
  const nickname = defaultNickname.slice(0, NICKNAME_MAX)
  const first: UserEntry = {
    id: DEFAULT_UID,
    name: '用户1',
    // With several pupils nobody knows whose nickname the settings held last.
    ...(nickname && others.length === 0 ? { nickname } : {}),
    createdAt: Date.now(),
  }
  saveUsers({ users: [first, ...others], currentUser: DEFAULT_UID })
  logLine('users', `存量数据已迁移到 users/u_default（搬了 ${moved} 个目录）`)
  if (others.length > 0) logLine('users', `用户名单曾丢失，按数据目录补回 ${others.length} 位用户`)
  return first
}

function strandedUsers(): UserEntry[] {
  return fs
    .readdirSync(path.join(machineRoot(), 'users'), { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && isSafeUid(entry.name) && entry.name !== DEFAULT_UID)
    .map((entry) => ({ id: entry.name, createdAt: uidTime(entry.name) }))
    .sort((a, b) => a.createdAt - b.createdAt)
    .map((user, index) => ({ id: user.id, name: `用户${index + 2}`, createdAt: user.createdAt }))
}

/** The current user, never nothing, so that no screen shows an empty name. */
export function currentUser(): UserEntry {
  const { users, currentUser: id } = loadUsers()
  return users.find((user) => user.id === id) ?? { id: DEFAULT_UID, name: '用户1', createdAt: 0 }
}

export async function createUser(maxUsers?: unknown): Promise<CreateUserReply> {
  let { read, state } = readRegistry()
  if (state.users.length === 0) {
    ensureUserLayout()
    ;({ read, state } = readRegistry())
  }
  if (state.users.length === 0) throw new Error('用户名单暂时读不出来，请稍后再试')
  const cap = typeof maxUsers === 'number' && maxUsers > 0 ? maxUsers : MAX_USERS
  if (state.users.length >= cap) return { ok: false, reason: 'limit' }

  const user: UserEntry = { id: makeId('u', 4), name: nextUserName(state.users), createdAt: Date.now() }
  const users = [...state.users, user]
  await change({ ...state, users }, read)
  fs.mkdirSync(userDir(user.id), { recursive: true })
  logLine('users', `新建用户 ${user.id}（${user.name}），现有 ${users.length}/${cap}`)
  return { ok: true, user }
}

export async function setUserNickname(id: string, nickname: string): Promise<UserEntry | null> {
  const { read, state } = readRegistry()
  const user = state.users.find((entry) => entry.id === id)
  if (!user) return null
  user.nickname = nickname.trim().slice(0, NICKNAME_MAX)
  await change(state, read)
  return user
}

/** Only marks the user; the data folder changes with the restart that the caller asks for. */
export async function setCurrentUser(id: string): Promise<boolean> {
  const { read, state } = readRegistry()
  if (!state.users.some((user) => user.id === id)) return false
  await change({ ...state, currentUser: id }, read)
  return true
}
