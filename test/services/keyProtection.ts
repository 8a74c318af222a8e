// Stands in for Windows data protection behind PowerShell: a small program that takes the same arguments and
// speaks the same lines, so that the real process run is tested on every system.
import fs from 'node:fs'
import path from 'node:path'

export interface FakeProtection {
  /** What `resetProtection` needs to use it. */
  machine: { platform: 'win32'; program: string; options: string[]; timeLimitMs: number }
  /** One entry per process run, oldest first. */
  runs(): ('protect' | 'unprotect')[]
  /** `user` owns what it protects; `hang` never answers, `fail` ends with an error. */
  set(state: { user?: string; behaviour?: 'work' | 'hang' | 'fail' }): void
}

const PROGRAM = `const fs = require('fs')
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
  const script = path.join(dir, 'powershell.cjs')
  let state = { user: 'mama', behaviour: 'work' }
  const set: FakeProtection['set'] = (change) => {
    state = { ...state, ...change }
    fs.writeFileSync(`${script}.state`, JSON.stringify(state))
  }
  fs.writeFileSync(script, PROGRAM)
  fs.writeFileSync(`${script}.log`, '')
  set({})
  return {
    machine: { platform: 'win32', program: process.execPath, options: [script], timeLimitMs },
    runs: () =>
      fs.readFileSync(`${script}.log`, 'utf8').split('\n').filter(Boolean) as ('protect' | 'unprotect')[],
    set,
  }
}
