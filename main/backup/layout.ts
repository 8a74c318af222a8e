import fs from 'node:fs'
import path from 'node:path'
import type { UserEntry } from '../../common/records/shell'
import { machineRoot } from '../base/dataRoot'
import { placeUsers } from '../users/merge'
import { DEFAULT_UID, isSafeUid, type UserState } from '../users/registry'
import { USER_DIRS } from '../users/users'
import type { Tree } from './copyTree'
import { nicknameIn, usersOf } from './records'
import { importShouldKeep, isOwnPast } from './rules'

/** Where the parts of a folder belong that is about to be imported. */
export interface Layout {
  trees: Tree[]
  /** Its users, and the ids under which they live here. */
  brought: UserState
  places: Map<string, string>
}

const nameOf = (fullPath: string): string => path.basename(fullPath).toLowerCase()

/** A tree without what `besides` chooses among its top entries. */
const treeOf = (source: string, target: string, besides: (name: string) => boolean = () => false): Tree => ({
  source,
  target,
  keep: (entry) =>
    importShouldKeep(path.join(target, path.relative(source, entry))) &&
    !(path.dirname(entry) === source && besides(nameOf(entry))),
})

/** One click too deep in a backup: the folder of all its users. */
export function withoutUsersFolder(dir: string): string {
  const above = path.dirname(dir)
  return nameOf(dir) === 'users' && fs.existsSync(path.join(above, 'users.json')) ? above : dir
}

const isFolder = (folder: string): boolean => fs.statSync(folder).isDirectory()

/** Whoever isn't listed, since the list was lost or never made. */
const stranger = (id: string, nickname = ''): UserEntry => ({
  id: isSafeUid(id) ? id : DEFAULT_UID,
  name: '用户1',
  ...(nickname && { nickname }),
  createdAt: 0,
})

export function layoutOf(dir: string, known: UserState): Layout {
  const root = machineRoot()
  /** Each home is the folder of one of the users. */
  const placed = (brought: UserState, homes: [id: string, home: (target: string) => Tree][]): Layout => {
    const places = isOwnPast(dir)
      ? new Map([...known.users, ...brought.users].map(({ id }) => [id, id]))
      : placeUsers(brought, known)
    const trees = homes.map(([id, home]) => home(path.join(root, 'users', places.get(id)!)))
    return { trees, brought, places }
  }

  const folder = path.join(dir, 'users')
  if (fs.existsSync(folder)) {
    const { users, currentUser } = usersOf(dir)
    const ids = fs.readdirSync(folder).filter((id) => isSafeUid(id) && isFolder(path.join(folder, id)))
    const unlisted = ids.filter((id) => !users.some((user) => user.id === id)).map((id) => stranger(id))
    const layout = placed(
      { users: [...users, ...unlisted], currentUser },
      ids.map((id) => [id, (target) => treeOf(path.join(folder, id), target)]),
    )
    return { ...layout, trees: [treeOf(dir, root, (name) => name === 'users'), ...layout.trees] }
  }

  if (['settings.json', 'users.json'].some((name) => fs.existsSync(path.join(dir, name)))) {
    // From a version that knew one user only.
    const isTheirs = (name: string) => USER_DIRS.includes(name)
    const machine = treeOf(dir, root, isTheirs)
    const { users, currentUser } = usersOf(dir)
    if (!fs.readdirSync(dir).some(isTheirs))
      return { ...placed({ users, currentUser }, []), trees: [machine] }
    const owner = users.find(({ id }) => id === currentUser) ?? stranger(DEFAULT_UID, nicknameIn(dir))
    const brought = { users: users.length ? users : [owner], currentUser: owner.id }
    const layout = placed(brought, [[owner.id, (target) => treeOf(dir, target, (name) => !isTheirs(name))]])
    return { ...layout, trees: [machine, ...layout.trees] }
  }

  const owner = ownerOf(dir)
  return placed({ users: [owner], currentUser: owner.id }, [[owner.id, (target) => treeOf(dir, target)]])
}

/** The folder of one user, chosen inside a whole backup, may belong to somebody else than the one at work. */
function ownerOf(dir: string): UserEntry {
  const [folder, id] = [path.dirname(dir), path.basename(dir)]
  const listed = nameOf(folder) === 'users' ? usersOf(path.dirname(folder)).users : []
  return listed.find((user) => user.id === id) ?? stranger(id)
}
