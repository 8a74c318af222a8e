import type { UserEntry } from '../../common/records/shell'

export const DEFAULT_UID = 'u_default'
const FILE_VER = 1
export const NICKNAME_MAX = 24

export interface UserState {
  users: UserEntry[]
  currentUser: string
}

/** An id may become a folder name only when it can do no harm there. */
export function isSafeUid(uid: unknown): uid is string {
  return typeof uid === 'string' && /^[A-Za-z0-9_-]{1,64}$/.test(uid)
}

/** The folder name of a user; an id that cannot be one selects the first user's folder. */
export const safeUid = (uid: unknown): string => (isSafeUid(uid) ? uid : DEFAULT_UID)

function readUser(raw: unknown): UserEntry[] {
  if (typeof raw !== 'object' || raw === null) return []
  const { id, name, nickname, createdAt } = raw as Record<string, unknown>
  if (typeof id !== 'string') return []
  return [
    {
      id,
      name: name == null ? id : String(name),
      ...(nickname == null ? {} : { nickname: String(nickname).slice(0, NICKNAME_MAX) }),
      createdAt: typeof createdAt === 'number' ? createdAt : 0,
    },
  ]
}

/** Reads the registry leniently: what is not a user is dropped, and the current user always exists. */
export function normalizeUsers(raw: unknown): UserState {
  const file = (typeof raw === 'object' && raw !== null ? raw : {}) as Record<string, unknown>
  const users = Array.isArray(file.users) ? file.users.flatMap(readUser) : []
  const current = users.find((user) => user.id === file.currentUser) ?? users[0]
  return { users, currentUser: current?.id ?? '' }
}

/** The registry as its file holds it. */
export const recordOfUsers = ({ users, currentUser }: UserState) => ({ v: FILE_VER, users, currentUser })

/** The first free name from 用户N on, with N starting past the number of users. */
export function nextUserName(users: UserEntry[]): string {
  const taken = new Set(users.map((user) => user.name))
  let n = users.length + 1
  while (taken.has(`用户${n}`)) n++
  return `用户${n}`
}

/** When a user id was made; it carries the time in base 36. */
export function uidTime(uid: string): number {
  const time = /^u([0-9a-z]{8,9})[0-9a-z]{4}$/.exec(uid)?.[1]
  return time ? parseInt(time, 36) : 0
}
