/*
 * Tests the user registry together with the folders it stands for, in a temporary userData that is
 * made anew for each test. Most tests call ensureUserLayout first, as the application must before
 * there are users to work with. They then change users through the functions of the module, or
 * write the registry file by hand, and compare results, file and folders.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { app } from 'electron'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { isSafeUid, nextUserName, normalizeUsers } from './registry'
import {
  createUser,
  currentUser,
  ensureUserLayout,
  loadUsers,
  setCurrentUser,
  setUserNickname,
} from './users'

let dir: string
const at = (...parts: string[]) => path.join(dir, ...parts)
const registry = () => at('users.json')
const write = (value: unknown) => fs.writeFileSync(registry(), JSON.stringify(value))

beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'users-'))
  app.setPath('userData', dir)
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(() => {
  vi.restoreAllMocks()
  fs.rmSync(dir, { recursive: true, force: true })
})

test('the first start moves older data in, but never over a folder that is there', () => {
  for (const name of ['images', 'chat', 'usagelog', 'logs']) fs.mkdirSync(at(name))
  // The first user's images folder exists already, so the older one must stay where it is.
  fs.mkdirSync(at('users', 'u_default', 'images'), { recursive: true })
  expect(ensureUserLayout('小满'.repeat(20))).toBe(at('users', 'u_default'))
  // Only chat has moved: images was taken, while usagelog and logs stay at the top.
  expect(fs.readdirSync(at('users', 'u_default')).sort()).toEqual(['chat', 'images'])
  expect(fs.readdirSync(dir).sort()).toEqual(['images', 'logs', 'usagelog', 'users', 'users.json'])
  // The nickname of 40 characters is cut to NICKNAME_MAX, 24, which is 12 times the pair.
  expect(currentUser()).toMatchObject({ id: 'u_default', name: '用户1', nickname: '小满'.repeat(12) })
})

test('a damaged registry is kept aside and both pupils are listed again', async () => {
  ensureUserLayout('')
  const second = await createUser()
  if (!second.ok) throw new Error('the second user was refused')
  const whole = fs.readFileSync(registry(), 'utf8')
  // The first 60 characters are no complete JSON, so parsing fails although the file can be read.
  fs.writeFileSync(registry(), whole.slice(0, 60))
  expect(ensureUserLayout('谁的昵称')).toBe(at('users', 'u_default'))
  expect(loadUsers().users.map((user) => user.id)).toEqual(['u_default', second.user.id])
  // The nickname handed over at the start is given to neither, as nothing tells whose it is.
  expect(loadUsers().users.map((user) => user.nickname)).toEqual([undefined, undefined])
  expect(fs.readdirSync(dir).filter((name) => name.startsWith('users.json.corrupt-'))).toHaveLength(1)
})

test('a registry that cannot be read is not written, and nobody is taken for somebody else', async () => {
  // A folder in the place of the file is an error other than a missing file, so it must not pass
  // for a first start.
  fs.mkdirSync(registry())
  fs.mkdirSync(at('users', 'u_default'), { recursive: true })
  expect(() => ensureUserLayout('')).toThrow()
  await expect(createUser()).rejects.toThrow()
  // Still empty: no attempt has put anything in the registry's place.
  expect(fs.readdirSync(registry())).toEqual([])
})

test('users are capped, named past every name in use, and never switched to by creating', async () => {
  ensureUserLayout('')
  // Even a cap of 0 lets a second user in. With two there, a cap that is absent, too low or no
  // number refuses the third.
  expect(await createUser(0)).toMatchObject({ ok: true, user: { name: '用户2' } })
  for (const cap of [undefined, 0, -1, 'many'])
    expect(await createUser(cap)).toEqual({ ok: false, reason: 'limit' })
  expect(currentUser().id).toBe('u_default')
  const named = (...names: string[]) => names.map((name) => ({ id: name, name, createdAt: 0 }))
  // The count starts at the number of users plus one, here 3; 用户3 is taken, so 4 follows. The gap
  // at 用户2 is not filled.
  expect(nextUserName(named('用户1', '用户3'))).toBe('用户4')
  expect(nextUserName(named('用户1', '用户2'))).toBe('用户3')
})

test('switching and naming touch only a user who exists', async () => {
  ensureUserLayout('')
  const before = fs.readFileSync(registry(), 'utf8')
  expect(await setCurrentUser('nobody')).toBe(false)
  expect(await setUserNickname('nobody', '小明')).toBeNull()
  // The text is compared, so even rewriting the same users in another form would show.
  expect(fs.readFileSync(registry(), 'utf8')).toBe(before)
  // Spaces go before the cut: the other way round, the two in front would cost two of the 24
  // characters.
  expect((await setUserNickname('u_default', `  ${'长'.repeat(30)}  `))?.nickname).toBe('长'.repeat(24))
  // A blank nickname clears the old one; the name stays.
  expect(await setUserNickname('u_default', '   ')).toMatchObject({ name: '用户1', nickname: '' })
})

test('a current user that cannot be a folder name opens the first folder', () => {
  // 65 characters are one too many, and a line break at the end must not slip past the pattern.
  for (const id of ['../x', '', 'a/b', 'x'.repeat(65), 'a\n']) {
    expect(isSafeUid(id), JSON.stringify(id)).toBe(false)
    // The id is text, so the registry keeps this user as the current one; only the folder falls
    // back to the first.
    write({ users: [{ id }], currentUser: id })
    expect(ensureUserLayout('')).toBe(at('users', 'u_default'))
  }
})

test('only what is a user counts as one', () => {
  expect(normalizeUsers({ users: 'x', currentUser: 'a' })).toEqual({ users: [], currentUser: '' })
  // The null and the user with a number as id are dropped. The one who is left takes his id as
  // name and 0 as time, and becomes current because b is not listed.
  expect(normalizeUsers({ users: [null, { id: 3 }, { id: 'a', nickname: null }], currentUser: 'b' })).toEqual(
    {
      users: [{ id: 'a', name: 'a', createdAt: 0 }],
      currentUser: 'a',
    },
  )
})
