import { expect, test } from 'vitest'
import { placeUsers } from './merge'

const user = (id: string, createdAt: number, nickname?: string) => ({ id, name: id, createdAt, nickname })
type Users = ReturnType<typeof user>[]

test.each<[string, Users, Users, Record<string, string>]>([
  ['a new computer of the same child', [user('a', 1, '明')], [user('a', 2)], { a: 'a' }],
  ['the same child who typed his name again', [user('a', 1, '明')], [user('a', 2, '明')], { a: 'a' }],
  ['the same child under a new name', [user('a', 1, '明')], [user('a', 1, '小明')], { a: 'a' }],
  ['another child', [user('a', 1, '明')], [user('a', 2, '川')], { a: 'new' }],
  [
    'a backup of the computer that had taken this child in',
    [user('a', 1), user('b', 2, '川')],
    [user('a', 2, '川')],
    { a: 'new', b: 'a' },
  ],
  ['a sister whom nobody knows yet', [user('b', 2, '满')], [user('a', 1, '明')], { b: 'b' }],
])('%s', (_, brought, known, places) => {
  const ids = [...known, ...brought].map(({ id }) => id)
  const found = [...placeUsers(brought, known)].map(([id, place]) => [
    id,
    ids.includes(place) ? place : 'new',
  ])
  expect(Object.fromEntries(found)).toEqual(places)
})
