import fs from 'node:fs'
import path from 'node:path'
import { isRecord } from '../../common/settings/normalize'
import { FileBusy, reach, whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { readJsonFile, renameOver, writeAtomic, writeLater } from '../base/files'
import { errorText, logLine } from '../base/log'
import { journalOf } from '../store/journal'
import { entriesNow } from './copyTree'
import { IMPORT_MARK, isOwnPast } from './rules'

/*
 * An import copies everything into a folder of its own beside the data, where nobody reads it, and then exchanges it for
 * what is there by renaming alone. Until that begins, nothing has changed; once it has begun, it is brought to its end,
 * if need be by the next start. What was replaced stays on the disk.
 */

const markIn = (folder: string) => path.join(folder, IMPORT_MARK)
const markFile = () => markIn(machineRoot())

/** Where a backup waits; the files have the places in it that they are to get among the data. */
export const waitingRoom = (): string => path.join(machineRoot(), 'import.tmp')

/** What is about to happen, or has begun. All places are seen from the data folder. */
export interface Mark {
  /** The backup. */
  dir: string
  /** Where the present files go, once all that takes their place is complete. */
  aside?: string
  /** Those that leave although the backup has nothing for their place. */
  leaving?: string[]
  /** Those that come to where nothing stands. */
  coming?: string[]
  /** Some of it could not be put in its place. */
  partly?: boolean
}

/** Ahead of the exchange, which no scanner may hold up: it looks at every new file. */
export const writeRecord = (file: string, record: object): Promise<void> =>
  // The settings can hold service keys in plain text, so only their owner may read them.
  writeLater(file, JSON.stringify(record, null, 2), 0o600)

export async function beginImport(dir: string): Promise<void> {
  await writeRecord(markFile(), { dir } satisfies Mark)
  await fs.promises.mkdir(waitingRoom(), { recursive: true })
}

function readMark(file = markFile()): Mark | undefined {
  const read = readJsonFile(file)
  if (read.state === 'missing') return undefined
  return read.state === 'ok' && isRecord(read.value) ? (read.value as unknown as Mark) : { dir: '' }
}

/**
 * What came with the import that has put this folder aside. Whoever wants back what he had doesn't want the rest of a
 * backup that may have been his brother's.
 */
export const cameFor = (replaced: string): string[] =>
  (isOwnPast(replaced) && readMark(markIn(replaced))?.coming) || []

/** From now on the exchange comes to its end, whatever happens. The mark that says so waits with the files. */
export function beginExchange(): void {
  const ready = markIn(waitingRoom())
  if (fs.existsSync(ready)) renameOver(ready, markFile())
}

/** Puts what waits in its place, and what stands there aside. Safe to be repeated from wherever it was cut off. */
export function exchange({ aside, leaving = [] }: Mark): void {
  const root = machineRoot()
  const leave = (file: string) => {
    const place = path.join(root, aside!, path.relative(root, file))
    // What has come since is from in between.
    if (!fs.existsSync(file) || fs.existsSync(place)) return
    fs.mkdirSync(path.dirname(place), { recursive: true })
    reach(file, () => fs.renameSync(file, place))
  }
  leaving.forEach((name) => withChanges(path.join(root, name)).forEach(leave))
  for (const { from, to, stat } of waiting()) {
    if (stat.isDirectory()) {
      fs.mkdirSync(to, { recursive: true })
      continue
    }
    withChanges(to).forEach(leave)
    renameOver(from, to)
  }
  leave(markFile())
}

/** The changes beside a table belong to it, and would count again if the very same one came back. */
const withChanges = (file: string): string[] => (file.endsWith('.json') ? [file, journalOf(file)] : [file])

const waiting = () => entriesNow({ source: waitingRoom(), target: machineRoot(), keep: () => true })

/** Raises `FileBusy` while another program holds any file that is about to be put somewhere. */
export function checkFree({ leaving = [] }: Mark): void {
  const check = (file: string) => {
    // A player lets others read the recording that it shows, and nobody replace it.
    if (fs.existsSync(file)) renameOver(file, file)
  }
  leaving.forEach((name) => withChanges(path.join(machineRoot(), name)).forEach(check))
  for (const { from, to, stat } of waiting()) {
    if (!stat.isDirectory()) [from, ...withChanges(to)].forEach(check)
  }
}

/** Brings an exchange to its end that was cut off; before anybody reads the data. Raises `FileBusy`. */
export function finishExchange(): void {
  const mark = readMark()
  if (!mark?.aside) return
  try {
    exchange(mark)
    logLine('backup', `上次导入在最后一步断了，现在已经接着做完 ${mark.dir}`)
  } catch (error) {
    if (error instanceof FileBusy) throw error
    // A file that the disk has lost may keep nobody from opening the application.
    logLine('backup', `上次导入没能接着做完：${errorText(error)}`)
    writeAtomic(markFile(), JSON.stringify({ dir: mark.dir, partly: true } satisfies Mark))
  }
}

/** Clears away what came too late, or was never to come. */
export async function forgetImport(): Promise<void> {
  await whenFree(() => reach(markFile(), () => fs.rmSync(markFile(), { force: true })))
  await fs.promises.rm(waitingRoom(), { recursive: true, force: true })
}

export interface UnfinishedImport {
  /** Of the backup's folder; empty where it is lost. */
  name: string
  /** Else nothing of it has come in. */
  partly: boolean
}

export async function unfinishedImport(): Promise<UnfinishedImport | undefined> {
  const mark = await whenFree(readMark)
  return mark && { name: path.basename(String(mark.dir ?? '')), partly: mark.partly === true }
}
