import { spawnSync } from 'node:child_process'
import path from 'node:path'

export const DPAPI_PREFIX = 'dpapi:'

/** Goes into every protection. With another value every stored key would fail to open: never change it. */
const ENTROPY = 'Pelomi-service-keys-v1.0'

const TIME_LIMIT_MS = 15_000
const MEMO_MAX = 100

/** An absolute path, so that no program of the same name elsewhere can stand in for it. */
export function powershellPath(env: NodeJS.ProcessEnv = process.env): string {
  const root = env.SystemRoot || env.windir || 'C:\\Windows'
  return path.win32.join(root, 'System32', 'WindowsPowerShell', 'v1.0', 'powershell.exe')
}

interface Host {
  platform: NodeJS.Platform
  program: string
  timeLimitMs: number
}

const realHost = (): Host => ({
  platform: process.platform,
  program: powershellPath(),
  timeLimitMs: TIME_LIMIT_MS,
})

let host = realHost()
let timeouts = 0
const encMemo = new Map<string, string>()
const decMemo = new Map<string, string>()

/** Starts over as a fresh process would, on another machine where one is given. */
export function resetProtection(machine: Partial<Host> = {}): void {
  host = { ...realHost(), ...machine }
  timeouts = 0
  along = []
  encMemo.clear()
  decMemo.clear()
}

export function isEncryptedSecret(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith(DPAPI_PREFIX)
}

/** Runs a PowerShell script and answers its output, or null when it did not run to its end. */
function runPs(script: string, stdin?: string): string | null {
  if (host.platform !== 'win32') return null
  const encoded = Buffer.from(script, 'utf16le').toString('base64')
  const args = ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass', '-EncodedCommand', encoded]
  const run = spawnSync(host.program, args, {
    input: stdin ?? '',
    encoding: 'utf8',
    timeout: host.timeLimitMs,
    windowsHide: true,
  })
  if ((run.error as NodeJS.ErrnoException | undefined)?.code === 'ETIMEDOUT') timeouts++
  return run.error || run.status !== 0 ? null : run.stdout
}

const PREPARE = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
Add-Type -AssemblyName System.Security
$entropy = [Convert]::FromBase64String('${Buffer.from(ENTROPY).toString('base64')}')
$scope = [System.Security.Cryptography.DataProtectionScope]::CurrentUser
`

const PROTECT = `${PREPARE}
$bytes = [Convert]::FromBase64String([Console]::In.ReadLine())
$result = [System.Security.Cryptography.ProtectedData]::Protect($bytes, $entropy, $scope)
[Console]::Out.Write([Convert]::ToBase64String($result))
`

// One line out for every line in, also for an empty result: answers are matched by their position.
const UNPROTECT = `${PREPARE}
while ($null -ne ($line = [Console]::In.ReadLine())) {
  if ($line -eq '') { continue }
  try {
    $bytes = [Convert]::FromBase64String($line)
    $plain = [System.Security.Cryptography.ProtectedData]::Unprotect($bytes, $entropy, $scope)
    if ($plain.Length -eq 0) { throw 'empty' }
    [Console]::Out.WriteLine([Convert]::ToBase64String($plain))
  } catch {
    [Console]::Out.WriteLine('ERR')
  }
}
`

const isBase64 = (text: string): boolean => /^[A-Za-z0-9+/]+=*$/.test(text)

function remember(memo: Map<string, string>, key: string, value: string): void {
  if (memo.size > MEMO_MAX) memo.clear()
  memo.set(key, value)
}

/** Protects a value for the current Windows user; null when it is blank or the protection can't run. */
export function encryptSecret(plain: string): string | null {
  const value = plain.trim()
  if (!value) return null
  const known = encMemo.get(value)
  if (known) return known
  // A hanging PowerShell holds the whole application, and settings are saved after every edit.
  if (timeouts > 0) return null
  const output = runPs(PROTECT, `${Buffer.from(value).toString('base64')}\n`)
  const cipher = output?.replace(/\s/g, '') ?? ''
  if (!isBase64(cipher)) return null
  remember(encMemo, value, cipher)
  // What follows every save reads the key back: it finds it here and starts no second process.
  remember(decMemo, cipher, value)
  return cipher
}

let along: string[] = []

/** Lets the next run that opens anything open this value too, so that reading it later starts no process. */
export function openAlong(cipher: string): void {
  along.push(cipher)
}

interface Unprotected {
  plain: string | null
  /** Windows answered and refused: this machine and user can't open the value, now or later. */
  refused: boolean
}

/** Opens several protected values in one run, which costs more than a second whatever their number. */
export function openSecrets(ciphers: readonly string[]): Unprotected[] {
  const results: Unprotected[] = ciphers.map((cipher) => ({
    plain: decMemo.get(cipher) ?? null,
    refused: false,
  }))
  const lineOf = (cipher: string) => cipher.replace(/\s/g, '')
  const sent = ciphers.flatMap((cipher, i) => (results[i]!.plain === null && lineOf(cipher) ? [i] : []))
  // Reading is tried once more after a time-out, since a slow start must not cost the keys for the whole day.
  if (sent.length === 0 || timeouts > 1) return results

  const asked = [...sent.map((i) => ciphers[i]!), ...along]
  along = []
  const output = runPs(UNPROTECT, asked.map((cipher) => `${lineOf(cipher)}\n`).join(''))
  if (output === null) return results
  const lines = output
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)
  asked.forEach((cipher, k) => {
    const line = lines[k] ?? ''
    const plain = isBase64(line) && line !== 'ERR' ? Buffer.from(line, 'base64').toString('utf8') : ''
    if (plain) remember(decMemo, cipher, plain)
    const i = sent[k]
    if (i !== undefined) results[i] = { plain: plain || null, refused: line === 'ERR' }
  })
  return results
}

export function decryptSecrets(ciphers: readonly string[]): (string | null)[] {
  return openSecrets(ciphers).map((result) => result.plain)
}

export function decryptSecret(cipher: string): string | null {
  return decryptSecrets([cipher])[0] ?? null
}
