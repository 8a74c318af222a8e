import { execFile } from 'node:child_process'
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { promisify } from 'node:util'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { publish } from '../build.mjs'
import { canRunTools, packagesCurrent } from './packages.mjs'
import { ROOT } from './root.mjs'

let dir = ''
beforeEach(() => (dir = mkdtempSync(join(tmpdir(), 'pelomi-setup-'))))
afterEach(() => rmSync(dir, { recursive: true, force: true }))

test('processes that start together take turns, also after a holder was killed', async () => {
  const run = promisify(execFile)
  const { stdout: dead } = await run(process.execPath, ['-p', 'process.pid'])
  writeFileSync(join(dir, 'work.lock'), dead.trim())
  writeFileSync(join(dir, 'count'), '0')
  const script = `
    import { readFileSync, writeFileSync } from 'node:fs'
    import { setTimeout as sleep } from 'node:timers/promises'
    import { withLock } from ${JSON.stringify(pathToFileURL(join(ROOT, 'scripts/setup/lock.mjs')))}
    await withLock(${JSON.stringify(dir)}, 'work', async () => {
      const count = Number(readFileSync(${JSON.stringify(join(dir, 'count'))}, 'utf8'))
      await sleep(20)
      writeFileSync(${JSON.stringify(join(dir, 'count'))}, String(count + 1))
    })`
  await Promise.all(
    Array.from({ length: 6 }, () => run(process.execPath, ['--input-type=module', '-e', script])),
  )
  expect(readFileSync(join(dir, 'count'), 'utf8')).toBe('6')
})

test('a command runs also in a folder that is reached through a link', async () => {
  const [real, link] = [join(dir, 'real'), join(dir, 'link')]
  mkdirSync(real)
  symlinkSync(real, link, 'junction')
  const root = JSON.stringify(pathToFileURL(join(ROOT, 'scripts/setup/root.mjs')).href)
  const command = `import { isCommand } from ${root}; console.log(isCommand(import.meta.url))`
  writeFileSync(join(real, 'command.mjs'), command)
  const { stdout } = await promisify(execFile)(process.execPath, [join(link, 'command.mjs')])
  expect(stdout).toBe('true\n')
})

test.each([
  ['18.20.8', false],
  ['20.18.3', false],
  ['20.19.0', true],
  ['21.7.3', false],
  ['22.12.0', false],
  ['22.13.1', true],
  ['23.11.0', false],
  ['24.0.0', true],
  ['26.1.0', true],
])('Node %s runs all tools: %s', (version, able) => expect(canRunTools(version)).toBe(able))

test.each([
  ['the locked versions', { a: '1.0.0' }, true],
  ['another version', { a: '1.0.1' }, false],
  ['a package too few', {}, false],
])('installed packages with %s are current: %o, %s', (_what, versions: Record<string, string>, current) => {
  const list = (packages: object) => JSON.stringify({ packages })
  mkdirSync(join(dir, 'node_modules'))
  writeFileSync(
    join(dir, 'package-lock.json'),
    list({ '': {}, a: { version: '1.0.0' }, 'other-system': { version: '1.0.0', optional: true } }),
  )
  const installed = Object.fromEntries(Object.entries(versions).map(([name, version]) => [name, { version }]))
  writeFileSync(join(dir, 'node_modules/.package-lock.json'), list(installed))
  expect(packagesCurrent(dir)).toBe(current)
})

test('a new build replaces the old one and leaves what an open window may still load', () => {
  const [from, to] = [join(dir, 'new'), join(dir, 'page')]
  for (const [path, text] of [
    [join(from, 'index.html'), 'new'],
    [join(from, 'assets/b.js'), 'b'],
    [join(to, 'index.html'), 'old'],
    [join(to, 'assets/a.js'), 'a'],
    [join(to, 'assets/ancient.js'), 'x'],
  ] as const) {
    mkdirSync(join(path, '..'), { recursive: true })
    writeFileSync(path, text)
  }
  publish(from, to, ['index.html', join('assets', 'a.js')])
  expect(readFileSync(join(to, 'index.html'), 'utf8')).toBe('new')
  expect(['b.js', 'a.js', 'ancient.js'].map((name) => existsSync(join(to, 'assets', name)))).toEqual([
    true,
    true,
    false,
  ])
})
