import type { UserEntry } from '../../common/records/shell'
import { makeId } from '../base/ids'
import { DEFAULT_UID, nextUserName, type UserState } from './registry'

/** One child for certain: by the moment in which he was made, which he keeps wherever he goes, or by an id of his own. */
const isSame = (a: UserEntry, b: UserEntry): boolean =>
  (a.createdAt > 0 && a.createdAt === b.createdAt) || (a.id === b.id && a.id !== DEFAULT_UID)

/** Two children, as far as names tell. The first user has the same id on every computer. */
const isOther = (a: UserEntry, b: UserEntry): boolean =>
  Boolean(a.nickname && b.nickname) && a.nickname !== b.nickname

/**
 * The id under which each user of another list lives here. His homework takes the place of what stands there, so that is
 * only somebody who is known to be the same child; where nothing tells, the one who is at work and has asked for it.
 * Everybody else comes as a new user.
 */
export function placeUsers(brought: UserState, known: UserState): Map<string, string> {
  const places = new Map<string, string>()
  const isHere = (id: string) => known.users.some((user) => user.id === id)
  const me = known.users.find(({ id }) => id === known.currentUser)
  const settle = (find: (user: UserEntry) => string | undefined) => {
    // Whoever was at work there is likelier to be the one at work here.
    for (const user of [...brought.users].sort((a, b) => order(a) - order(b))) {
      const place = places.has(user.id) ? undefined : find(user)
      if (place && ![...places.values()].includes(place)) places.set(user.id, place)
    }
  }
  const order = ({ id }: UserEntry) => (id === brought.currentUser ? 0 : 1)
  settle((user) => known.users.find((one) => isSame(user, one))?.id)
  settle((user) => known.users.find((one) => user.nickname && user.nickname === one.nickname)?.id)
  settle((user) => (me && !isOther(user, me) ? me.id : undefined))
  settle(({ id }) => (isHere(id) ? undefined : id))
  settle(() => makeId('u', 4))
  return places
}

/**
 * Both lists in one. Whoever is missing in the other one keeps a folder that nobody could open any more, so he stays
 * listed; and this process goes on working for the user whom it was started for, who therefore stays the current one.
 */
export function mergeUsers(known: UserState, brought: UserState, places: Map<string, string>): UserState {
  const placeOf = (id: string) => places.get(id) ?? id
  const comers = brought.users.map((user) => ({ ...user, id: placeOf(user.id) }))
  const users = known.users.map((user) => {
    const same = comers.find(({ id }) => id === user.id)
    if (!same) return user
    const nickname = same.nickname || user.nickname
    // Where nobody has a nickname the children know each other by these.
    const isFree = !known.users.some(({ id, name }) => id !== user.id && name === same.name)
    // By the earlier one the next backup of that computer knows him again.
    return {
      ...user,
      ...(isFree && { name: same.name }),
      ...(nickname && { nickname }),
      createdAt: same.createdAt || user.createdAt,
    }
  })
  for (const user of comers) {
    if (users.some(({ id }) => id === user.id)) continue
    users.push(users.some(({ name }) => name === user.name) ? { ...user, name: nextUserName(users) } : user)
  }
  return { users, currentUser: known.currentUser || placeOf(brought.currentUser) }
}

/** The one at work as he was `before`; whoever has got his name meanwhile gets the one that he leaves. */
export function goBackTo(before: UserState, known: UserState): UserState {
  const find = ({ users }: UserState) => users.find(({ id }) => id === known.currentUser)
  const [then, now] = [find(before), find(known)]
  if (!then || !now) return known
  const users = known.users.map((user) => {
    if (user === now) return then
    return user.name === then.name ? { ...user, name: now.name } : user
  })
  return { ...known, users }
}
