import fs from 'node:fs'
import path from 'node:path'
import { reachLater, whenFree } from '../base/busy'
import { isMissing, replaceFileLater } from '../base/files'

type KeepRule = (fullPath: string) => boolean

/** What is to be copied where. */
export interface Tree {
  source: string
  target: string
  keep: KeepRule
}

/** A file or folder with the place that it is to get. */
export interface Entry {
  from: string
  to: string
  stat: fs.Stats
}

/** Links count as what they lead to; sockets and the like don't. */
const isOurs = (stat: fs.Stats | undefined): boolean => !!stat && (stat.isDirectory() || stat.isFile())

/** Everything below a tree's folder, each folder before what it holds. A slow disk is read while others get their turns. */
export async function* entriesLater({ source, target, keep }: Tree): AsyncGenerator<Entry> {
  for (const name of (await fs.promises.readdir(source)).sort()) {
    const [from, to] = [path.join(source, name), path.join(target, name)]
    if (!keep(from)) continue
    const stat = await fs.promises.stat(from).catch(unlessGone)
    if (!stat || !isOurs(stat)) continue
    yield { from, to, stat }
    if (stat.isDirectory()) yield* entriesLater({ source: from, target: to, keep })
  }
}

/** The same at one moment, for our own disk. */
export function* entriesNow({ source, target, keep }: Tree): Generator<Entry> {
  for (const name of fs.readdirSync(source).sort()) {
    const [from, to] = [path.join(source, name), path.join(target, name)]
    if (!keep(from)) continue
    const stat = fs.statSync(from, { throwIfNoEntry: false })
    if (!stat || !isOurs(stat)) continue
    yield { from, to, stat }
    if (stat.isDirectory()) yield* entriesNow({ source: from, target: to, keep })
  }
}

function unlessGone(error: unknown): undefined {
  if (!isMissing(error)) throw error
}

const PART = 1024 * 1024

const openFree = (file: string) => whenFree(() => reachLater(file, () => fs.promises.open(file)))

/**
 * Copies a file, which is on the disk before this ends, and tells of every part. It gets its name last, so that a full
 * disk or a cut can't leave half a file in the place of a good one.
 */
export async function copyFile(
  { from, to, stat }: Entry,
  done: (bytes: number) => void = () => {},
): Promise<void> {
  const source = await openFree(from)
  try {
    await replaceFileLater(to, async (target) => {
      const part = Buffer.allocUnsafe(Math.min(PART, stat.size + 1))
      for (;;) {
        const { bytesRead } = await source.read(part)
        if (bytesRead === 0) break
        await target.writeFile(part.subarray(0, bytesRead))
        done(bytesRead)
      }
      // Files from a read-only medium would come out as ones that can never be saved again. Sticks know no rights.
      await target.chmod(stat.mode | 0o200).catch(() => undefined)
      await target.sync()
    })
  } finally {
    await source.close()
  }
}

/** Whether two files of the same size hold the same. A recording may be too long to be read at once. */
export async function isSame({ from, to, stat }: Entry): Promise<boolean> {
  const files: fs.promises.FileHandle[] = []
  try {
    for (const file of [from, to]) files.push(await openFree(file))
    const parts = files.map(() => Buffer.alloc(Math.min(PART, stat.size)))
    for (let at = 0; at < stat.size; at += PART) {
      const length = Math.min(PART, stat.size - at)
      const [a, b] = await Promise.all(files.map((file, i) => file.read(parts[i]!, 0, length, at)))
      if (a!.bytesRead !== b!.bytesRead || !parts[0]!.equals(parts[1]!)) return false
    }
    return true
  } finally {
    await Promise.all(files.map((file) => file.close()))
  }
}

/** A scanner that looks at one new file needn't hold up all. More would leave no thread for the pupil's own files. */
const AT_ONCE = 2

/** Does the same with each, some at once; nothing is begun any more once one has failed. */
export async function forEachOf<T>(
  items: AsyncIterable<T> | Iterable<T>,
  work: (item: T) => Promise<void>,
): Promise<void> {
  const source = (async function* () {
    yield* items
  })()
  const workers = Array.from({ length: AT_ONCE }, async () => {
    try {
      for (let next = await source.next(); !next.done; next = await source.next()) await work(next.value)
    } catch (error) {
      await source.return()
      throw error
    }
  })
  const failed = (await Promise.allSettled(workers)).find(({ status }) => status === 'rejected')
  if (failed) throw (failed as PromiseRejectedResult).reason
}

/** Tells how much of so many bytes is done, in whole percent. */
export function progressOf(total: number, tell: (percent: number) => void) {
  let [done, told] = [0, -1]
  return (bytes: number) => {
    done += bytes
    const percent = total > 0 ? Math.min(100, Math.floor((done / total) * 100)) : 100
    if (percent !== told) tell((told = percent))
  }
}

/** The first link in a folder, as a path below it. Whoever made the folder may have laid it to any file of this computer. */
export async function findLink(source: string, keep: KeepRule, below = ''): Promise<string | undefined> {
  for (const entry of await fs.promises.readdir(path.join(source, below), { withFileTypes: true })) {
    const name = path.join(below, entry.name)
    if (!keep(path.join(source, name))) continue
    // Windows marks what a cloud drive keeps, and a listing takes the mark for a link.
    const real = entry.isSymbolicLink() ? await fs.promises.lstat(path.join(source, name)) : entry
    if (real.isSymbolicLink()) return name
    const deeper = real.isDirectory() && (await findLink(source, keep, name))
    if (deeper) return deeper
  }
  return undefined
}

/** Fails before the first file is copied when the disk that holds a folder certainly has no room for so many bytes. */
export async function checkSpace(bytes: number, dir: string): Promise<void> {
  const free = await freeBytes(dir)
  if (bytes <= free) return
  const mb = (size: number) => Math.ceil(size / 1024 / 1024)
  throw new Error(`磁盘空间不够：还需要 ${mb(bytes)} MB，只剩 ${mb(free)} MB，没有复制任何内容`)
}

async function freeBytes(dir: string): Promise<number> {
  let existing = dir
  while (!fs.existsSync(existing) && path.dirname(existing) !== existing) existing = path.dirname(existing)
  try {
    const { bavail, bsize } = await fs.promises.statfs(existing)
    return bavail * bsize
  } catch {
    // Some network drives don't tell; the copy itself will.
    return Infinity
  }
}

/** Whether `inner` is `outer` or lies below it, whatever links and letter case the paths are written with. */
export function isWithin(inner: string, outer: string): boolean {
  const between = path.relative(fs.realpathSync.native(outer), fs.realpathSync.native(inner))
  return between.split(path.sep)[0] !== '..' && !path.isAbsolute(between)
}
