import fs from 'node:fs'
import path from 'node:path'
import { inDataRoot, machineRoot } from '../base/dataRoot'
import { isOther, placeUsers } from '../users/merge'
import type { UserState } from '../users/registry'
import { USER_DIRS } from '../users/users'
import type { Tree } from './copyTree'
import { usersOf } from './records'
import { importShouldKeep } from './rules'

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
  keep: (entry) => importShouldKeep(entry) && !(path.dirname(entry) === source && besides(nameOf(entry))),
})

/** One click too deep in a backup: the folder of all its users. */
export function withoutUsersFolder(dir: string): string {
  const above = path.dirname(dir)
  return nameOf(dir) === 'users' && fs.existsSync(path.join(above, 'users.json')) ? above : dir
}

export function layoutOf(dir: string, known: UserState): Layout {
  const root = machineRoot()
  const users = path.join(dir, 'users')
  const inUsers = (id: string) => path.join(root, 'users', id)
  if (fs.existsSync(users)) {
    const brought = usersOf(dir)
    const places = placeUsers(brought.users, known.users)
    const homes = fs
      .readdirSync(users)
      .map((id) => [path.join(users, id), inUsers(places.get(id) ?? id)] as const)
      .filter(([folder]) => fs.statSync(folder).isDirectory())
    return {
      trees: [treeOf(dir, root, (name) => name === 'users'), ...homes.map((home) => treeOf(...home))],
      brought,
      places,
    }
  }

  if (['settings.json', 'users.json'].some((name) => fs.existsSync(path.join(dir, name)))) {
    // From a version that knew one user only.
    const brought = usersOf(dir)
    const isTheirs = (name: string) => USER_DIRS.includes(name)
    const trees = [treeOf(dir, root, isTheirs), treeOf(dir, inDataRoot(), (name) => !isTheirs(name))]
    return { trees, brought, places: placeUsers(brought.users, known.users) }
  }

  const stranger = elsewhere(dir, known)
  if (!stranger) {
    return { trees: [treeOf(dir, inDataRoot())], brought: { users: [], currentUser: '' }, places: new Map() }
  }
  const { owner, place } = stranger
  return {
    trees: [treeOf(dir, inUsers(place))],
    brought: { users: [owner], currentUser: '' },
    places: new Map([[owner.id, place]]),
  }
}

/** The folder of one user, chosen inside a whole backup, may belong to somebody else than the one at work. */
function elsewhere(dir: string, { users, currentUser }: UserState) {
  const folder = path.dirname(dir)
  const owner =
    nameOf(folder) === 'users' &&
    usersOf(path.dirname(folder)).users.find(({ id }) => id === path.basename(dir))
  const me = users.find(({ id }) => id === currentUser)
  if (!owner || !me) return undefined
  const place = placeUsers([owner], users).get(owner.id)!
  const isKnown = users.some(({ id }) => id === place)
  return place !== me.id && (isKnown || isOther(owner, me)) ? { owner, place } : undefined
}
