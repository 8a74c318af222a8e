/*
 * Runs the real protection code against a fake Windows whose `runs()` lists the PowerShell runs,
 * so a test can check the answers and also how many processes they cost. What has been protected,
 * opened or refused is kept in module state, which outlives a single test, so each test starts
 * from `resetProtection`. Calling it again inside a test plays a restart: the memory is gone while
 * the protected values live on in the test's own variables.
 */
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { fakeProtection, type FakeProtection } from '../../test/services/keyProtection'
import {
  cipherOf,
  leaveShut,
  openLeft,
  openSecret,
  openSecrets,
  powershellPath,
  protectSecrets,
  resetProtection,
} from './secureStore'

let dir: string
let windows: FakeProtection
beforeEach(() => {
  dir = fs.mkdtempSync(path.join(os.tmpdir(), 'protection-'))
  windows = fakeProtection(dir)
  resetProtection(windows.machine)
})
afterEach(() => {
  resetProtection()
  fs.rmSync(dir, { recursive: true, force: true })
})

/** The protected forms of some values. */
async function protect(...values: string[]): Promise<(string | null)[]> {
  await protectSecrets(values)
  return values.map(cipherOf)
}

const openedAs = (plain: string) => ({ plain, refused: false })
/**
 * Not refused means it may still open later; blank input gets the same answer.
 */
const SHUT = { plain: null, refused: false }

test('keys are protected once, in one run, and read back without another', async () => {
  // Values are trimmed first, so the last one becomes empty, is not sent to the script and ends as
  // null.
  const ciphers = await protect('  密钥-1 ', 'b', ' \t')
  expect(await protect('密钥-1', 'b', '')).toEqual(ciphers)
  expect(openSecrets([ciphers[0]!, ciphers[1]!])).toEqual([openedAs('密钥-1'), openedAs('b')])
  expect(ciphers[2]).toBeNull()
  expect(windows.runs()).toEqual(['protect'])

  resetProtection(windows.machine)
  expect(openSecret(ciphers[0]!)).toEqual(openedAs('密钥-1'))
  // What was opened stays as it is stored.
  expect(await protect('密钥-1')).toEqual([ciphers[0]])
  expect(windows.runs()).toEqual(['protect', 'unprotect'])
})

test('one run opens several values and keeps each answer in its place', async () => {
  const [first, second] = await protect('a', 'b')
  resetProtection(windows.machine)
  const refused = { plain: null, refused: true }
  // Blank entries are dropped before the run: three lines go in, and answers 0, 1 and 2 belong to
  // places 1, 2 and 4.
  const asked = ['', first!, '不是 base64', ' \n', second!]
  expect(openSecrets(asked)).toEqual([SHUT, openedAs('a'), refused, SHUT, openedAs('b')])
  expect(openSecrets(asked)[2]).toEqual(refused)
  expect(windows.runs()).toEqual(['protect', 'unprotect'])
})

test('at the start nobody waits for Windows: all that is asked for opens in the background, in one run', async () => {
  const [key, token] = await protect('a', 'b')
  resetProtection(windows.machine)
  // From here `openSecrets` starts no run and just notes the values in `leftShut`, which
  // `openLeft` works off.
  leaveShut()
  expect([key!, token!].map(openSecret)).toEqual([SHUT, SHUT])
  expect(windows.runs()).toEqual(['protect'])
  expect(await openLeft()).toBe(true)
  expect([key!, token!].map(openSecret)).toEqual([openedAs('a'), openedAs('b')])
  expect(windows.runs()).toEqual(['protect', 'unprotect'])
})

test('what could not be opened holds nobody up again, and opens in the background', async () => {
  const [cipher] = await protect('a')
  resetProtection(windows.machine)
  windows.set({ behaviour: 'fail' })
  expect([openSecret(cipher!), openSecret(cipher!), await openLeft()]).toEqual([SHUT, SHUT, false])
  // The second `openSecret` costs nothing because the value is already in `leftShut`; the other
  // run is `openLeft`.
  expect(windows.runs()).toEqual(['protect', 'unprotect', 'unprotect'])
  windows.set({ behaviour: 'work' })
  expect([await openLeft(), openSecret(cipher!), await openLeft()]).toEqual([true, openedAs('a'), false])
})

test('a refused value has one try and a new one its own; after a run that hung there is none, until one succeeds', async () => {
  windows.set({ behaviour: 'fail' })
  for (const value of ['a', 'a', 'b', 'a']) expect(await protect(value)).toEqual([null])
  expect(windows.runs()).toEqual(['protect', 'protect'])

  resetProtection({ ...windows.machine, timeLimitMs: 2500 })
  windows.set({ behaviour: 'hang' })
  expect(await protect('a', 'b')).toEqual([null, null])
  // A hung run may be ended before it is logged, so the count is taken, not assumed.
  const { length } = windows.runs()
  windows.set({ behaviour: 'work' })
  // `c` is new, yet `isSlow` from the hung run blocks it; `anew` is what gets past that.
  expect(await protect('c')).toEqual([null])
  expect(windows.runs()).toHaveLength(length)
  // On a busy machine a run that works may come too late as well.
  await vi.waitFor(async () => {
    await protectSecrets(['token'], true)
    expect([cipherOf('token'), ...(await protect('c'))]).not.toContain(null)
  })
})

test('keys stay as they are where the system refuses to start the program', async () => {
  const program = path.join(dir, 'refused.exe')
  // The interpreter line points below a plain file, so the start fails and must still end as null.
  fs.writeFileSync(program, `#!${program}/nothing`, { mode: 0o755 })
  resetProtection({ ...windows.machine, program })
  expect(await protect('a')).toEqual([null])
})

test('other systems start no process', async () => {
  resetProtection({ ...windows.machine, platform: 'linux' })
  expect([await protect('a'), openSecret('YQ=='), await openLeft()]).toEqual([[null], SHUT, false])
  expect(windows.runs()).toEqual([])
})

test('the program is named by its whole path', () => {
  const tail = '\\System32\\WindowsPowerShell\\v1.0\\powershell.exe'
  // `SystemRoot` wins over `windir`, and without both `C:\Windows` is used.
  expect(
    [{ SystemRoot: 'D:\\Win', windir: 'E:\\Win' }, { windir: 'E:\\Win' }, {}].map(powershellPath),
  ).toEqual(['D:\\Win', 'E:\\Win', 'C:\\Windows'].map((root) => root + tail))
})
