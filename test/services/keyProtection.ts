// Stands in for Windows data protection behind PowerShell: a small program that takes the same arguments and
// speaks the same lines, so that the real process run is tested on every system.
import fs from 'node:fs'
import path from 'node:path'

export interface FakeProtection {
  /** What `resetProtection` needs to use it. */
  machine: { platform: 'win32'; program: string; timeLimitMs: number }
  /** One entry per process run, oldest first. */
  runs(): ('protect' | 'unprotect')[]
  /** `user` owns what it protects; `hang` never answers, `fail` ends with an error. */
  set(state: { user?: string; behaviour?: 'work' | 'hang' | 'fail' }): void
}

const PROGRAM = `#!${process.execPath}
const fs = require('fs')
const [state, log] = [${'`${__filename}.state`'}, ${'`${__filename}.log`'}]
const { user, behaviour } = JSON.parse(fs.readFileSync(state, 'utf8'))
const script = Buffer.from(process.argv.at(-1), 'base64').toString('utf16le')
const entropy = /\\$entropy = .*'(.*)'/.exec(script)[1]
const open = script.includes('::Unprotect(')
fs.appendFileSync(log, (open ? 'unprotect' : 'protect') + '\\n')
if (behaviour === 'hang') Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0)
if (behaviour === 'fail') process.exit(1)
const lines = fs.readFileSync(0, 'utf8').split('\\n').filter(Boolean)
const encode = (text) => Buffer.from(text).toString('base64')
const decode = (text) => Buffer.from(text, 'base64').toString()
if (open) {
  for (const line of lines) {
    const [owner, salt, , plain] = decode(line).split('|')
    const known = owner === user && salt === entropy && plain
    process.stdout.write((known ? plain : 'ERR') + '\\r\\n')
  }
} else {
  // Like the real one, a new text at every call.
  for (const line of lines) process.stdout.write(encode([user, entropy, Math.random(), line].join('|')) + '\\r\\n')
}
`

export function fakeProtection(dir: string, timeLimitMs = 5000): FakeProtection {
  const program = path.join(dir, 'powershell.cjs')
  let state = { user: 'mama', behaviour: 'work' }
  const set: FakeProtection['set'] = (change) => {
    state = { ...state, ...change }
    fs.writeFileSync(`${program}.state`, JSON.stringify(state))
  }
  fs.writeFileSync(program, PROGRAM, { mode: 0o755 })
  fs.writeFileSync(`${program}.log`, '')
  set({})
  return {
    machine: { platform: 'win32', program, timeLimitMs },
    runs: () =>
      fs.readFileSync(`${program}.log`, 'utf8').split('\n').filter(Boolean) as ('protect' | 'unprotect')[],
    set,
  }
}
