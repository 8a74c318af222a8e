import { execFile, spawnSync } from 'node:child_process'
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
  options: string[]
  timeLimitMs: number
}

const realHost = (): Host => ({
  platform: process.platform,
  program: powershellPath(),
  options: ['-NoProfile', '-NonInteractive', '-ExecutionPolicy', 'Bypass'],
  timeLimitMs: TIME_LIMIT_MS,
})

interface Unprotected {
  plain: string | null
  /** Windows answered and refused: this machine and user can't open the value, now or later. */
  refused: boolean
}

let host = realHost()
/** The last run took too long. */
let isSlow = false
const ciphers = new Map<string, string>()
const opened = new Map<string, Unprotected>()
/** What could not be protected. The next start tries again. */
const leftPlain = new Set<string>()
/** What no run has opened. `openLeft` tries it. */
const leftShut = new Set<string>()

/** Starts over as a fresh process would, on another machine where one is given. */
export function resetProtection(machine: Partial<Host> = {}): void {
  host = { ...realHost(), ...machine }
  isSlow = false
  isStarting = false
  for (const known of [ciphers, opened, leftPlain, leftShut]) known.clear()
}

export function isEncryptedSecret(value: unknown): value is string {
  return typeof value === 'string' && value.startsWith(DPAPI_PREFIX)
}

/** Only there a value can be protected at all. */
export const hasProtection = (): boolean => host.platform === 'win32'

function argumentsFor(script: string): string[] {
  const encoded = Buffer.from(script, 'utf16le').toString('base64')
  return [...host.options, '-EncodedCommand', encoded]
}

const limits = () => ({ timeout: host.timeLimitMs, windowsHide: true, encoding: 'utf8' }) as const

const inputOf = (lines: readonly string[]) => lines.map((line) => `${line}\n`).join('')

/** Runs a PowerShell script and answers its output, or null when it did not run to its end. */
function runPs(script: string, lines: readonly string[]): string | null {
  if (!hasProtection()) return null
  const run = spawnSync(host.program, argumentsFor(script), { input: inputOf(lines), ...limits() })
  isSlow = (run.error as NodeJS.ErrnoException | undefined)?.code === 'ETIMEDOUT'
  return run.error || run.status !== 0 ? null : run.stdout
}

/** The same while the main process does other things: school computers take seconds for it, or refuse it. */
function runPsLater(script: string, lines: readonly string[]): Promise<string | null> {
  if (!hasProtection()) return Promise.resolve(null)
  return new Promise<string | null>((resolve) => {
    const run = execFile(host.program, argumentsFor(script), limits(), (error, output) => {
      isSlow = !!error?.killed
      resolve(error ? null : output)
    })
    // It may have ended without reading.
    run.stdin?.on('error', () => undefined)
    run.stdin?.end(inputOf(lines))
    // Strict protection refuses the program at once.
  }).catch(() => null)
}

const PREPARE = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
Add-Type -AssemblyName System.Security
$entropy = [Convert]::FromBase64String('${Buffer.from(ENTROPY).toString('base64')}')
$scope = [System.Security.Cryptography.DataProtectionScope]::CurrentUser
`

const PROTECT = `${PREPARE}
while ($null -ne ($line = [Console]::In.ReadLine())) {
  if ($line -eq '') { continue }
  $bytes = [Convert]::FromBase64String($line)
  $result = [System.Security.Cryptography.ProtectedData]::Protect($bytes, $entropy, $scope)
  [Console]::Out.WriteLine([Convert]::ToBase64String($result))
}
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

const linesOf = (output: string) =>
  output
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean)

function remember<T>(memo: Map<string, T>, key: string, value: T): void {
  if (memo.size > MEMO_MAX) memo.clear()
  memo.set(key, value)
}

/** What follows every save reads a key back, and the next one protects it again: both find it here. */
function rememberPair(plain: string, cipher: string): void {
  remember(ciphers, plain, cipher)
  remember(opened, cipher, { plain, refused: false })
}

/**
 * Protects values for the current Windows user, so that `cipherOf` has them afterwards. A value has one try, since
 * settings are saved after every edit, and none after a run that hung; `anew` asks for another.
 */
export async function protectSecrets(values: readonly string[], anew = false): Promise<void> {
  const unknown = [...new Set(values.map((value) => value.trim()))].filter(
    (value) => value && !ciphers.has(value) && (anew || !leftPlain.has(value)),
  )
  if (unknown.length === 0 || (isSlow && !anew)) return
  const output = await runPsLater(
    PROTECT,
    unknown.map((value) => Buffer.from(value).toString('base64')),
  )
  const lines = linesOf(output ?? '')
  unknown.forEach((value, i) => {
    const cipher = lines[i] ?? ''
    if (isBase64(cipher)) rememberPair(value, cipher)
    else leftPlain.add(value)
  })
}

/** The protected form of a value, if it has one. */
export const cipherOf = (plain: string): string | null => ciphers.get(plain.trim()) ?? null

let isStarting = false

/** Lets no window wait for Windows: whatever is to be opened from now on stays shut until `openLeft` sees to it. */
export function leaveShut(): void {
  isStarting = true
}

/** From now on what is shut counts as missing, and new values are opened when they are asked for. */
export function startIsOver(): void {
  isStarting = false
}

/** Whatever needs a value that is shut had better wait. */
export const areSecretsOpening = (): boolean => isStarting && hasProtection()

/** Opens several protected values in one run, which costs more than a second whatever their number. */
export function openSecrets(wanted: readonly string[]): Unprotected[] {
  const unknown = wanted.filter((cipher) => cipher.trim() && !opened.has(cipher) && !leftShut.has(cipher))
  if (unknown.length > 0) noteOpened(unknown, isStarting ? null : runPs(UNPROTECT, unknown.map(lineOf)))
  return wanted.map((cipher) => opened.get(cipher) ?? { plain: null, refused: false })
}

export const openSecret = (cipher: string): Unprotected => openSecrets([cipher])[0]!

/** Opens in the background what was left shut, or what no run could open; answers whether that worked. */
export async function openLeft(): Promise<boolean> {
  const asked = [...leftShut]
  if (asked.length === 0) return false
  const output = await runPsLater(UNPROTECT, asked.map(lineOf))
  noteOpened(asked, output)
  return output !== null
}

/** Whether `openLeft` has something to do. */
export const isLeftShut = (): boolean => hasProtection() && leftShut.size > 0

const lineOf = (cipher: string) => cipher.replace(/\s/g, '')

function noteOpened(asked: readonly string[], output: string | null): void {
  if (output === null) return asked.forEach((cipher) => leftShut.add(cipher))
  const lines = linesOf(output)
  asked.forEach((cipher, i) => {
    leftShut.delete(cipher)
    const line = lines[i] ?? ''
    const plain = isBase64(line) && line !== 'ERR' ? Buffer.from(line, 'base64').toString('utf8') : ''
    if (plain) rememberPair(plain, cipher)
    else if (line === 'ERR') remember(opened, cipher, { plain: null, refused: true })
    else leftShut.add(cipher)
  })
}
