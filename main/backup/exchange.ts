import fs from 'node:fs'
import path from 'node:path'
import { isRecord } from '../../common/settings/normalize'
import { reach, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile, renameOver, writeAtomic } from '../base/files'
import { logLine } from '../base/log'
import { journalOf } from '../store/journal'
import { entriesNow } from './copyTree'
import { IMPORT_MARK } from './rules'

/*
 * An import copies everything into a folder of its own beside the data, where nobody reads it, and then exchanges it for
 * what is there by renaming alone. Until that begins, nothing has changed; once it has begun, it is brought to its end,
 * if need be by the next start. What was replaced stays on the disk.
 */

const markFile = () => path.join(machineRoot(), IMPORT_MARK)

/** Where a backup waits; the files have the places in it that they are to get among the data. */
export const waitingRoom = (): string => path.join(machineRoot(), 'import.tmp')

interface Mark {
  /** The backup. */
  dir: string
  /** Where the present files go, once all that takes their place is complete. */
  aside?: string
  /** Those that leave although the backup has nothing for their place. */
  leaving?: string[]
}

const note = (mark: Mark): void => writeAtomic(markFile(), JSON.stringify(mark))

export function beginImport(dir: string): void {
  note({ dir })
  fs.mkdirSync(waitingRoom(), { recursive: true })
}

function readMark(): Mark | undefined {
  const read = readJsonFile(markFile())
  if (read.state === 'missing') return undefined
  return read.state === 'ok' && isRecord(read.value) ? (read.value as unknown as Mark) : { dir: '' }
}

/** Puts what waits in its place, and what stands there aside. */
export function exchange(dir: string, aside: string, leaving: string[]): void {
  const mark = { dir, aside, leaving }
  note(mark)
  carryOut(mark)
}

/** Safe to be repeated from wherever it was cut off. */
function carryOut({ aside, leaving = [] }: Mark): void {
  const root = machineRoot()
  const placeAside = (file: string) => {
    const place = path.join(aside!, path.relative(root, file))
    fs.mkdirSync(path.dirname(place), { recursive: true })
    return place
  }
  const leave = (file: string) => {
    if (fs.existsSync(file)) reach(file, () => fs.renameSync(file, placeAside(file)))
  }
  /** Until another one takes its place, it stays there too: nobody may find nothing. */
  const keep = (file: string) => {
    if (!fs.existsSync(file)) return
    const place = placeAside(file)
    if (fs.existsSync(place)) return
    try {
      fs.linkSync(file, place)
    } catch {
      // Not every kind of disk knows links.
      leave(file)
    }
  }
  leaving.forEach(leave)
  for (const { from, to, stat } of waiting()) {
    if (stat.isDirectory()) {
      fs.mkdirSync(to, { recursive: true })
      continue
    }
    keep(to)
    // They belong to the table that stood there, and would count again if the very same one has come back.
    if (to.endsWith('.json')) leave(journalOf(to))
    renameOver(from, to)
  }
  fs.rmSync(markFile(), { force: true })
}

const waiting = () => entriesNow({ source: waitingRoom(), target: machineRoot(), keep: () => true })

/** Raises `FileBusy` while another program holds any file that is about to be put somewhere. */
export function checkFree(): void {
  for (const { from, to, stat } of waiting()) {
    if (stat.isDirectory()) continue
    // A player lets others read the recording that it shows, and nobody replace it.
    for (const file of [from, to, journalOf(to)]) if (fs.existsSync(file)) renameOver(file, file)
  }
}

/** Brings an exchange to its end that was cut off; before anybody reads the data. */
export function finishExchange(): void {
  const mark = readMark()
  if (!mark?.aside) return
  carryOut(mark)
  logLine('backup', `上次导入在最后一步断了，现在已经接着做完 ${mark.dir}`)
}

/** Whether it has begun and not ended. */
export const isExchanging = (): boolean => readMark()?.aside !== undefined

/** Clears away what came too late, or was never to come. */
export async function forgetImport(): Promise<void> {
  await whenFree(() => reach(markFile(), () => fs.rmSync(markFile(), { force: true })))
  await fs.promises.rm(waitingRoom(), { recursive: true, force: true })
}

/** The name of the folder whose import has not come to its end; empty where its name is lost, nothing without one. */
export async function unfinishedImport(): Promise<string | undefined> {
  const mark = await whenFree(readMark)
  return mark && path.basename(String(mark.dir ?? ''))
}
