/*
 * Checks which place each user of a brought list gets among the known ones, and what the joined
 * list looks like afterwards. The table feeds placeUsers alone; the last test passes its places on
 * to mergeUsers.
 */
import { expect, test } from 'vitest'
import { mergeUsers, placeUsers } from './merge'

/**
 * The name is merely the id, as placeUsers doesn't look at names. Equal createdAt values above 0
 * mark the same child on two computers.
 */
const user = (id: string, createdAt: number, nickname?: string) => ({ id, name: id, createdAt, nickname })
type Users = ReturnType<typeof user>[]
const first = 'u_default'

/** The last one of each list is at work. */
test.each<[string, Users, Users, Record<string, string>]>([
  ['a new computer of the same child', [user(first, 1, '明')], [user(first, 2)], { u_default: first }],
  [
    'the same child who typed his name again',
    [user(first, 1, '明')],
    [user(first, 2, '明')],
    { u_default: first },
  ],
  ['the same child under a new name', [user(first, 1, '明')], [user(first, 1, '小明')], { u_default: first }],
  ['another child', [user(first, 1, '明')], [user(first, 2, '川')], { u_default: 'new' }],
  [
    'a brother without a name, to a computer where his sister came first',
    [user(first, 3)],
    [user(first, 1), user('b', 2)],
    { u_default: 'b' },
  ],
  [
    'the same, with the sister at work',
    [user(first, 3, '川')],
    [user('b', 2, '川'), user(first, 1)],
    { u_default: 'b' },
  ],
  [
    'a backup of the computer that had taken this child in',
    [user(first, 1), user('b', 2, '川')],
    [user(first, 2, '川')],
    { u_default: 'new', b: first },
  ],
  ['a sister whom nobody knows yet', [user('b', 2, '满')], [user(first, 1, '明')], { b: 'b' }],
  [
    'two who are known by the moment in which they were made and one who is at work and unknown',
    [user(first, 1), user('b', 2), user('c', 3)],
    [user('d', 1), user('b', 2), user(first, 9)],
    { u_default: 'd', b: 'b', c: first },
  ],
])('%s', (_, brought, known, places) => {
  const stateOf = (users: Users) => ({ users, currentUser: users.at(-1)!.id })
  const ids = [...known, ...brought].map(({ id }) => id)
  // An id that is in neither list was made up by placeUsers and can't be foretold, so it is
  // compared as 'new'.
  const found = [...placeUsers(stateOf(brought), stateOf(known))].map(([id, place]) => [
    id,
    ids.includes(place) ? place : 'new',
  ])
  expect(Object.fromEntries(found)).toEqual(places)
})

test('children without nicknames keep the names by which they know each other on a new computer', () => {
  const listed = (id: string, name: string, createdAt: number) => ({ id, name, createdAt })
  // No times match and there are no nicknames, so b, who is at work, takes the place of the known
  // u_default. The brought u_default finds its id in use and gets a new one.
  const brought = { users: [listed(first, '用户1', 1), listed('b', '用户2', 2)], currentUser: 'b' }
  const known = { users: [listed(first, '用户1', 9)], currentUser: first }
  const { users } = mergeUsers(known, brought, placeUsers(brought, known))
  // The known entry takes over 用户2 and the time 2. That frees 用户1, so the other child is added
  // without being renamed.
  expect(users.map(({ name, createdAt }) => [name, createdAt])).toEqual([
    ['用户2', 2],
    ['用户1', 1],
  ])
})
