import fs from 'node:fs'
import path from 'node:path'
import { settingsPlace } from '../../common/names'
import type { UserEntry } from '../../common/records/shell'
import { machineRoot } from '../base/dataRoot'
import type { UserState } from '../users/registry'
import { hasNews, hasWorked } from './homework'
import type { Layout } from './layout'
import { isOwnPast } from './rules'

export const homeOf = (id: string) => path.join(machineRoot(), 'users', id)

const nameOf = ({ nickname, name }: UserEntry) => nickname || name

/** Those who have done anything on this computer. */
export async function workersAmong({ users }: UserState): Promise<UserEntry[]> {
  const workers: UserEntry[] = []
  for (const user of users) if (await hasWorked(homeOf(user.id))) workers.push(user)
  return workers
}

/** Why the child at work can't go back to what an import has replaced: it was another one's. */
export function whyNotBack(dir: string, { brought }: Layout, known: UserState): string | undefined {
  const owner = isOwnPast(dir) && known.users.find(({ id }) => id === brought.currentUser)
  if (!owner || owner.id === known.currentUser) return undefined
  const name = nameOf(owner)
  return `这是「${name}」原来的作业。请到「${settingsPlace('users')}」切换到「${name}」，再导入一次`
}

/**
 * An import takes the place of what the child at work has, who has asked for it. Whoever else has done anything here keeps
 * it with his name, even if the backup is his own: he may have gone on since. The settings belong to all of them, and stay
 * where the backup knows nothing of one.
 */
export async function forWhom(
  dir: string,
  { trees, brought, places }: Layout,
  { currentUser }: UserState,
  workers: UserEntry[],
) {
  const others = workers.filter(({ id }) => id !== currentUser)
  const untouched: string[] = []
  for (const user of others) {
    const his = trees.find(({ target }) => target === homeOf(user.id))
    if (his && (await hasNews(his.source, his.target))) untouched.push(nameOf(user))
  }
  const known = [...places.values()]
  const ownSettings =
    known.length > 0 &&
    workers.some(({ id }) => !known.includes(id)) &&
    fs.existsSync(path.join(dir, 'settings.json'))
  const stay = [...others.map(({ id }) => homeOf(id)), ...(ownSettings ? [machineRoot()] : [])]
  const comes: Layout = {
    trees: trees.filter(({ target }) => !stay.includes(target)),
    brought: { ...brought, users: brought.users.filter(({ id }) => !stay.includes(homeOf(places.get(id)!))) },
    places,
  }
  return { comes, untouched, ownSettings }
}
