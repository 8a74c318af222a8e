import fs from 'node:fs'
import path from 'node:path'
import { reach } from '../base/busy'
import { readJsonFile, renameOver } from '../base/files'
import { journalOf } from '../store/journal'

type KeepRule = (fullPath: string) => boolean

/** What is to be copied where. */
export interface Tree {
  source: string
  target: string
  keep: KeepRule
}

interface Entry {
  from: string
  name: string
  stat: fs.Stats
}

/** The files and folders to copy from a folder. Links count as what they lead to; sockets and the like don't. */
function entriesOf(dir: string, keep: KeepRule): Entry[] {
  return fs.readdirSync(dir).flatMap((name) => {
    const from = path.join(dir, name)
    if (!keep(from)) return []
    const stat = fs.statSync(from, { throwIfNoEntry: false })
    return stat && (stat.isDirectory() || stat.isFile()) ? [{ from, name, stat }] : []
  })
}

/** The changes that stand beside a table, if there are any. */
const changesOf = (file: string): string[] =>
  file.endsWith('.json') ? [journalOf(file)].filter((one) => fs.existsSync(one)) : []

/** Copies a folder over another one; the first error ends it, and what was copied until then stays. */
export function copyUserTree({ source, target, keep }: Tree): void {
  fs.mkdirSync(target, { recursive: true })
  for (const { from, name, stat } of entriesOf(source, keep)) {
    const to = path.join(target, name)
    if (stat.isDirectory()) copyUserTree({ source: from, target: to, keep })
    else {
      copyFile(from, to, stat.mode)
      // They belong to the table that stood there, and would count again if the very same one has come back.
      if (changesOf(from).length === 0) changesOf(to).forEach((file) => fs.rmSync(file))
    }
  }
}

/** Under a name of its own first, so that a full disk can't leave half a file in the place of a good one. */
function copyFile(from: string, to: string, mode: number): void {
  const temporary = `${to}.tmp`
  try {
    fs.copyFileSync(from, temporary)
    // Files from a read-only medium would come out as ones that can never be saved again.
    if (!(mode & 0o200)) fs.chmodSync(temporary, mode | 0o200)
    renameOver(temporary, to)
  } catch (error) {
    fs.rmSync(temporary, { force: true })
    throw error
  }
}

function* filesBelow({ source, target, keep }: Tree): Generator<Entry & { to: string }> {
  for (const entry of entriesOf(source, keep)) {
    const to = path.join(target, entry.name)
    if (entry.stat.isDirectory()) yield* filesBelow({ source: entry.from, target: to, keep })
    else yield { ...entry, to }
  }
}

/** Raises `FileBusy` while another program holds any file that is about to be copied or replaced. */
export function checkFree(trees: Tree[]): void {
  for (const { from, to } of trees.flatMap((tree) => [...filesBelow(tree)])) {
    reach(from, () => fs.closeSync(fs.openSync(from, 'r')))
    // A player lets others read the recording that it shows, and nobody replace it.
    if (fs.existsSync(to)) for (const file of [to, ...changesOf(to)]) renameOver(file, file)
  }
}

/** The first link in a folder, as a path below it. Whoever made the folder may have laid it to any file of this computer. */
export function findLink(source: string, keep: KeepRule, below = ''): string | undefined {
  for (const entry of fs.readdirSync(path.join(source, below), { withFileTypes: true })) {
    const name = path.join(below, entry.name)
    if (!keep(path.join(source, name))) continue
    if (entry.isSymbolicLink()) return name
    const deeper = entry.isDirectory() && findLink(source, keep, name)
    if (deeper) return deeper
  }
  return undefined
}

/**
 * A file that takes the place of a good one although it is damaged itself. Where
 * there is nothing to lose, a damaged file does no harm and doesn't stand in the way of the others.
 */
export function findSpoiler(trees: Tree[]): string | null {
  for (const { from, to } of trees.flatMap((tree) => [...filesBelow(tree)])) {
    if (!to.endsWith('.json') || readJsonFile(to).state !== 'ok') continue
    if (readJsonFile(from).state === 'damaged') return from
  }
  return null
}

/** Fails before the first file is touched when the disk certainly can't hold them all. */
export function checkSpace(trees: Tree[]): void {
  let growth = 0
  for (const { to, stat } of trees.flatMap((tree) => [...filesBelow(tree)])) {
    growth += stat.size - (fs.statSync(to, { throwIfNoEntry: false })?.size ?? 0)
  }
  const free = freeBytes(trees[0]!.target)
  if (growth <= free) return
  const mb = (bytes: number) => Math.ceil(bytes / 1024 / 1024)
  throw new Error(`磁盘空间不够：还需要 ${mb(growth)} MB，只剩 ${mb(free)} MB，没有复制任何内容`)
}

function freeBytes(dir: string): number {
  let existing = dir
  while (!fs.existsSync(existing) && path.dirname(existing) !== existing) existing = path.dirname(existing)
  try {
    const { bavail, bsize } = fs.statfsSync(existing)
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
