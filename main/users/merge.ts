import type { UserEntry } from '../../common/records/shell'
import { makeId } from '../base/ids'
import { nextUserName, type UserState } from './registry'

/** Two children for certain. On every computer the first user has the same id, so that alone doesn't tell. */
export const isOther = (a: UserEntry, b: UserEntry): boolean =>
  Boolean(a.nickname && b.nickname) && a.nickname !== b.nickname && a.createdAt !== b.createdAt

/** By the moment in which he was made, which he keeps wherever he goes; a nickname may change. */
function isSame(brought: UserEntry, known: UserEntry, idTaken: boolean): boolean {
  if (brought.createdAt !== known.createdAt) return false
  if (brought.createdAt === 0) return Boolean(brought.nickname) && brought.nickname === known.nickname
  return idTaken || !brought.nickname || !known.nickname || brought.nickname === known.nickname
}

/** The id under which each user of another list lives here; whoever is new and finds his own taken gets another. */
export function placeUsers(brought: readonly UserEntry[], known: readonly UserEntry[]): Map<string, string> {
  const places = new Map<string, string>()
  const namesakeOf = (user: UserEntry) => known.find(({ id }) => id === user.id)
  const settle = (find: (user: UserEntry) => string | undefined) => {
    for (const user of brought) {
      const place = places.has(user.id) ? undefined : find(user)
      if (place && ![...places.values()].includes(place)) places.set(user.id, place)
    }
  }
  // Whoever is recognised for certain comes first.
  settle((user) => (namesakeOf(user)?.createdAt === user.createdAt ? user.id : undefined))
  settle((user) => known.find((one) => isSame(user, one, namesakeOf(user) !== undefined))?.id)
  settle((user) => {
    const namesake = namesakeOf(user)
    return namesake && isOther(user, namesake) ? undefined : user.id
  })
  settle(() => makeId('u', 4))
  return places
}

/**
 * Both lists in one. Whoever is missing in the other one keeps a folder that nobody could open any more, so he stays
 * listed; and this process goes on working for the user whom it was started for, who therefore stays the current one.
 */
export function mergeUsers(known: UserState, brought: UserState, places: Map<string, string>): UserState {
  const users: UserEntry[] = []
  const add = (user: UserEntry) => {
    const taken = users.some(({ name }) => name === user.name)
    users.push(taken ? { ...user, name: nextUserName(users) } : user)
  }
  const placeOf = ({ id }: UserEntry) => places.get(id) ?? id
  const withNickname = (user: UserEntry, nickname?: string) => (nickname ? { ...user, nickname } : user)
  for (const user of brought.users) {
    if (placeOf(user) !== user.id) continue
    const here = known.users.find(({ id }) => id === user.id)
    add(withNickname(user, user.nickname || here?.nickname))
  }
  for (const user of known.users) {
    if (users.some(({ id }) => id === user.id)) continue
    add(withNickname(user, brought.users.find((one) => placeOf(one) === user.id)?.nickname))
  }
  for (const user of brought.users) {
    if (!users.some(({ id }) => id === placeOf(user))) add({ ...user, id: placeOf(user) })
  }
  const currentUser = known.currentUser || (places.get(brought.currentUser) ?? brought.currentUser)
  return { users, currentUser }
}
