import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { fakeProtection, type FakeProtection } from '../../test/services/keyProtection'
import {
  decryptSecret,
  decryptSecrets,
  encryptSecret,
  openAlong,
  openSecrets,
  powershellPath,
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

test('a key is protected once and read back without another process', () => {
  const cipher = encryptSecret('  密钥-1 ')!
  expect(encryptSecret('密钥-1')).toBe(cipher)
  expect(decryptSecret(cipher)).toBe('密钥-1')
  expect(encryptSecret(' \t')).toBeNull()
  expect(windows.runs()).toEqual(['protect'])

  resetProtection(windows.machine)
  expect(decryptSecret(cipher)).toBe('密钥-1')
  expect(windows.runs()).toEqual(['protect', 'unprotect'])
})

test('one run opens several values and keeps each answer in its place', () => {
  const [first, second] = ['a', 'b'].map((key) => encryptSecret(key)!)
  resetProtection(windows.machine)
  expect(openSecrets(['', first!, '不是 base64', ' \n', second!])).toEqual([
    { plain: null, refused: false },
    { plain: 'a', refused: false },
    { plain: null, refused: true },
    { plain: null, refused: false },
    { plain: 'b', refused: false },
  ])
  expect(windows.runs()).toEqual(['protect', 'protect', 'unprotect'])
})

test('a value that is needed later opens with the first ones', () => {
  const [key, token] = ['a', 'b'].map((text) => encryptSecret(text)!)
  resetProtection(windows.machine)
  openAlong(token!)
  expect(openSecrets([])).toEqual([])
  expect([decryptSecret(key!), decryptSecret(token!)]).toEqual(['a', 'b'])
  expect(windows.runs()).toEqual(['protect', 'protect', 'unprotect'])
})

test('a refused value is told apart from a run that did not take place', () => {
  const cipher = encryptSecret('a')!
  resetProtection(windows.machine)
  windows.set({ behaviour: 'fail' })
  expect(openSecrets([cipher])).toEqual([{ plain: null, refused: false }])
  windows.set({ behaviour: 'work', user: 'papa' })
  expect(openSecrets([cipher])).toEqual([{ plain: null, refused: true }])
})

test('after a run that hangs no further key is protected, and reading is tried only once more', () => {
  const cipher = encryptSecret('a')!
  resetProtection({ ...windows.machine, timeLimitMs: 2500 })
  windows.set({ behaviour: 'hang' })
  expect([encryptSecret('b'), encryptSecret('c'), encryptSecret('b')]).toEqual([null, null, null])
  expect([decryptSecret(cipher), decryptSecret(cipher)]).toEqual([null, null])
  expect(windows.runs()).toEqual(['protect', 'protect', 'unprotect'])
})

test('other systems start no process', () => {
  resetProtection({ ...windows.machine, platform: 'linux' })
  expect([encryptSecret('a'), ...decryptSecrets(['YQ=='])]).toEqual([null, null])
  expect(windows.runs()).toEqual([])
})

test('the program is named by its whole path', () => {
  const tail = '\\System32\\WindowsPowerShell\\v1.0\\powershell.exe'
  expect(
    [{ SystemRoot: 'D:\\Win', windir: 'E:\\Win' }, { windir: 'E:\\Win' }, {}].map(powershellPath),
  ).toEqual(['D:\\Win', 'E:\\Win', 'C:\\Windows'].map((root) => root + tail))
})
