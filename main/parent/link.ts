import fs from 'node:fs'
import path from 'node:path'
import { isRecord } from '../../common/settings/normalize'
import { reach, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { inLine } from '../base/inLine'
import { readJsonFile, writeLater } from '../base/files'
import { randomChars } from '../base/ids'
import { broadcast } from '../base/windows'
import {
  cipherOf,
  DPAPI_PREFIX,
  hasProtection,
  isEncryptedSecret,
  openSecret,
  protectSecrets,
} from '../settings/secureStore'

/** The pairing of this computer with the parents' phones; it serves every local user. */
export interface ParentLinkState {
  machineCode: string
  linkToken: string
  pairedAt: number
  studentName: string
}

export interface ParentLink extends ParentLinkState {
  /** It ends with the application, since it could not be stored. */
  unkept?: true
  /** Aborted by unlinking, so that nothing that is on its way goes on. */
  ended: AbortSignal
}

const MINUTE_MS = 60_000

const linkFile = () => path.join(machineRoot(), 'parent-link.json')

type Pairing = Omit<ParentLink, 'linkToken' | 'ended'>

/** Kept from the first need on. Undefined also while Windows has not opened the token. */
let link: ParentLink | null | undefined
/** The pairing whose token that is. */
let shut: Pairing | undefined
let ending = new AbortController()

const cipherIn = (token: string) => token.slice(DPAPI_PREFIX.length)

/** Nothing while this computer is not paired. Raises `FileBusy` while nobody can tell. */
export function loadLink(): ParentLink | null {
  if (link !== undefined) return link
  const read = readJsonFile(linkFile())
  link = read.state === 'ok' ? openLink(read.value) : null
  return link ?? null
}

export const findLink = (): Promise<ParentLink | null> => whenFree(loadLink)

/** Whether the computer is paired although `loadLink` had nothing to answer: nothing can be sent yet. */
export const isLinkShut = (): boolean => link === undefined && shut !== undefined

/** What may be shown of the pairing, also while it is shut. */
export const loadPairing = (): Pairing | null => loadLink() ?? (isLinkShut() ? shut! : null)

function openLink(stored: unknown): ParentLink | null | undefined {
  if (!isRecord(stored)) return null
  const { machineCode, linkToken, pairedAt, studentName } = stored
  if (typeof machineCode !== 'string' || typeof linkToken !== 'string') return null
  const { plain: token, refused } = isEncryptedSecret(linkToken)
    ? openSecret(cipherIn(linkToken))
    : { plain: linkToken, refused: true }
  const pairing = {
    machineCode,
    pairedAt: Number(pairedAt) || 0,
    studentName: typeof studentName === 'string' ? studentName : '',
  }
  if (!token) {
    if (refused) return null
    shut = pairing
    return undefined
  }
  if (token === linkToken) protectOldToken(stored, token)
  return { ...pairing, linkToken: token, ended: ending.signal }
}

async function write(state: object, token: string): Promise<void> {
  const cipher = cipherOf(token)
  if (!cipher) throw new Error('密钥保护不可用')
  await writeLater(linkFile(), JSON.stringify({ ...state, linkToken: DPAPI_PREFIX + cipher }, null, 2))
}

/** Raises where the token can't be protected, or the file not be written. */
async function store(state: object, token: string): Promise<void> {
  await protectSecrets([token], true)
  await inLine('parent-link', async () => {
    // Unlinked or paired anew meanwhile.
    if (link?.linkToken === token) await write(state, token)
  })
}

/** Earlier versions stored the token in clear. Where it can't be protected the file stays: it is the pairing. */
function protectOldToken(stored: object, token: string): void {
  store(stored, token).catch(() => {
    // The next start tries again.
  })
}

/**
 * Asked before the service gives out a new token, which ends the present pairing: one that is stored is only given up for
 * another that Windows protects.
 */
export async function canRenewLink(): Promise<boolean> {
  if (!cipherOf(loadLink()?.linkToken ?? '')) return true
  const sample = randomChars(12)
  await protectSecrets([sample], true)
  return cipherOf(sample) !== null
}

/** Pairs the computer from now on, if only until the application ends. */
export async function saveLink(state: ParentLinkState): Promise<void> {
  const saved: ParentLink = (link = { ...state, ended: ending.signal })
  try {
    await store(state, state.linkToken)
  } catch (error) {
    console.warn('[parentLink] 配对凭据落盘失败', error)
    // The token that still stands there is void, and the next start would take it for a pairing.
    emptyFile()
    if (!hasProtection()) return
    saved.unkept = true
    keepLater(saved, state)
  }
}

/** Windows is often busy for some minutes only. Tries again until the pairing is stored or ends, more and more rarely. */
function keepLater(saved: ParentLink, state: ParentLinkState, pauseMs = MINUTE_MS): void {
  const keep = async () => {
    if (link !== saved) return
    try {
      await store(state, state.linkToken)
      delete saved.unkept
      broadcast('parent:changed')
    } catch {
      keepLater(saved, state, 2 * pauseMs)
    }
  }
  setTimeout(() => void keep(), pauseMs).unref()
}

/** Ends the pairing in memory, with all that is on its way. */
export function endLink(): void {
  link = null
  ending.abort(new Error('家长小程序已经解绑，没有继续发送'))
  ending = new AbortController()
}

export function clearLink(): void {
  endLink()
  emptyFile()
}

/** In place, since a full disk has no room for a new file. */
function emptyFile(): void {
  inLine('parent-link', () => reach(linkFile(), () => fs.truncateSync(linkFile()))).catch(() => {
    // There is none, or the first request learns that its token is void.
  })
}

let renewal: Promise<unknown> | undefined

/** Marks a request for a new pairing: until it has ended, nobody can tell whether the present token still holds. */
export function renewing<T>(request: Promise<T>): Promise<T> {
  renewal = request
  return request
}

export const pairingSettled = async (): Promise<void> => void (await renewal)

/** False once the answer to a request of this link is out of date: unlinked, or paired anew. */
export const isCurrent = ({ linkToken }: ParentLink): boolean => loadLink()?.linkToken === linkToken
