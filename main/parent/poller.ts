import type { BoundParent } from '../../common/records/parent'
import { isRecord } from '../../common/settings/normalize'
import { whenFree } from '../base/busy'
import { replaceFileLater } from '../base/files'
import { toShape, type MembersOf } from '../base/shape'
import { isFile } from '../base/userFiles'
import { broadcast } from '../base/windows'
import { textOf } from './answer'
import { storedName } from './fileNames'
import { findReceived, inboxPath, noteReceived } from './inbox'
import { dismiss, isWebPage } from '../services/fetchHere'
import { limitRequest } from '../services/limitRequest'
import { clearLink, findLink, isCurrent, pairingSettled, type ParentLink } from './link'
import { req } from './service'
import { ackFile } from './tell'

const POLL_MS = 45_000
const PAIR_FAST_MS = 3000
const PAIR_FAST_WINDOW_MS = 300_000
/** The longest silence in a download, however long the whole takes. */
const DOWNLOAD_SILENCE_MS = 30_000

const nobody = { parents: [] as BoundParent[], lastPullAt: 0 }

/** What the last successful poll said. */
let known = nobody
let fastUntil = 0
/** Who was bound when a code was given out; the one who is awaited comes on top. */
let before: readonly BoundParent[] | undefined
let polling = false
let timer: NodeJS.Timeout | undefined

export const lastKnown = () => known

export function forgetParents(): void {
  known = nobody
}

/** Asks for waiting files from time to time until the process ends. A second start does nothing. */
export function startParentLink(): void {
  if (!timer) void poll()
}

/** Looks often for a while: a parent is about to type the code. */
export function expectParent(): void {
  fastUntil = performance.now() + PAIR_FAST_WINDOW_MS
  before = known.lastPullAt ? known.parents : undefined
  void poll()
}

/** One poll, then the next one by itself; whoever asks while one runs gets the next one. */
async function poll(): Promise<void> {
  if (polling) return
  polling = true
  clearTimeout(timer)
  try {
    await pollOnce()
  } catch {
    // Out of reach, or the disk is full: the next poll tries again.
  } finally {
    polling = false
    timer = setTimeout(() => void poll(), performance.now() < fastUntil ? PAIR_FAST_MS : POLL_MS)
    timer.unref()
  }
}

async function pollOnce(): Promise<void> {
  const link = await findLink()
  if (!link) return
  const answer = await req('/filepull', { link, method: 'GET' })
  // An answer to the token of an earlier pairing says nothing about this one.
  if (!isCurrent(link)) return
  if (answer.ok !== true) {
    if (!textOf(answer.error).includes('令牌')) return
    await pairingSettled()
    if (isCurrent(link)) dropLink()
    return
  }
  noteParents((toShape(answer.parents, [PARENT]) as BoundParent[]).filter(({ who }) => who?.trim()))
  // A large file may take long; the polls go on beside it.
  void receiveAll(Array.isArray(answer.files) ? answer.files : [], link).then(() => {
    if (answer.wantRefresh === true) broadcast('parent:want-summary')
  })
}

let receiving = false

/** One after the other. Whatever fails, or is offered while others still arrive, is offered again by the next poll. */
async function receiveAll(offers: readonly unknown[], link: ParentLink): Promise<void> {
  if (receiving) return
  receiving = true
  try {
    for (const offer of offers) {
      if (!isCurrent(link)) return
      if (isRecord(offer)) await receive(offer, link)
    }
  } catch (error) {
    console.warn('[parentLink] 收件没成功', error)
  } finally {
    receiving = false
  }
}

/** The service ended the pairing, or another one took its place. */
function dropLink(): void {
  console.warn('[parentLink] 连接令牌已作废，本机联动解除（需重新配对）')
  clearLink()
  forgetParents()
  broadcast('parent:changed')
}

const PARENT = {
  who: 'text',
  studentName: 'text',
  createdAt: 'number',
} as const satisfies MembersOf<BoundParent>

const isSame = (one: BoundParent, other: BoundParent) =>
  one.who === other.who && one.createdAt === other.createdAt

function noteParents(parents: BoundParent[]): void {
  // That there are none is news as well, once.
  const changed = !known.lastPullAt || JSON.stringify(known.parents) !== JSON.stringify(parents)
  known = { parents, lastPullAt: Date.now() }
  before ??= parents
  if (parents.some((one) => !before!.some((other) => isSame(one, other)))) fastUntil = 0
  if (changed) broadcast('parent:changed')
}

/**
 * Fetches one file. The receipt comes last: after it the service offers the file no more, so by then it must be on
 * the disk and in the list.
 */
async function receive(offer: Record<string, unknown>, link: ParentLink): Promise<void> {
  const { id, note, mime, createdAt, downloadUrl } = offer
  if (!Number.isSafeInteger(id) || (id as number) <= 0) return
  const number = id as number
  const here = await whenFree(() => findReceived(number))
  if (here && isFile(here.path)) {
    // Its receipt never reached the service.
    void ackFile(number, 'received')
    return
  }

  const fileName = storedName(offer.fileName)
  const file = inboxPath(number, fileName)
  if (!(await downloadTo(textOf(downloadUrl), file, link.ended))) return
  const words = typeof note === 'string' ? note : ''
  const times = { createdAt: Number(createdAt) || Date.now(), savedAt: Date.now() }
  if (!(await noteReceived(number, { fileName, note: words, mime: textOf(mime), ...times }))) return
  broadcast('parent:file', { id: number, fileName, note: words, path: file })
  void ackFile(number, 'received')
}

/** Answers whether the whole file is there; half of one never is. */
async function downloadTo(url: string, file: string, ended: AbortSignal): Promise<boolean> {
  const { signal, renew, release } = limitRequest(DOWNLOAD_SILENCE_MS, ended)
  try {
    const response = await fetch(url, { signal })
    if (!response.ok || (isWebPage(response) && !/\.html?$/i.test(file))) {
      dismiss(response)
      return false
    }
    await replaceFileLater(file, async (handle) => {
      let size = 0
      for await (const piece of response.body ?? []) {
        renew()
        await handle.writeFile(piece as Uint8Array)
        size += (piece as Uint8Array).length
      }
      if (size === 0) throw new Error('空文件')
      await handle.sync()
    })
    return true
  } catch {
    return false
  } finally {
    release()
  }
}
