import fs from 'node:fs'
import { FileBusy } from '../base/busy'
import { reportDamaged } from '../base/damaged'
import { inDataRoot } from '../base/dataRoot'
import { errorText, logLine } from '../base/log'
import type { Members } from '../base/shape'
import { stampOf } from '../base/stamp'
import { clearJournal, journalOf, type Journal } from './journal'
import { readAhead, readRecordFile, storeRecords, writeWhole, type RecordFile } from './recordFile'
import { tableSaves } from './saves'
import { isShared, toShared } from './recordText'

interface TableRules<T> {
  /** What tells the rows apart. */
  key: (row: T) => string
  /** Anything else in the file is skipped. */
  isRow: (value: unknown) => value is T
  /** The types of its members. */
  shape?: Members
  /** What readers count on, for a row that has lost it on a failing disk or in another program. */
  least?: (row: T) => Partial<T>
  /** Brings a row of an earlier version up to date; answers the same row when there was nothing to do. */
  renew?: (row: T) => T
}

interface Held<T> {
  path: string
  /** What the file holds. */
  file: RecordFile
  stored: readonly T[]
  /** The same, or with changes that the disk is about to get. */
  rows: readonly T[]
  /** The file is about to take up the changes beside it. */
  isFolding?: boolean
}

/** Nothing is lost when another program holds the file for longer, and somebody may wait for the application to end. */
const FOLD_PATIENCE_MS = 3000

/** Nobody else has written the file or the changes beside it since. */
const isCurrent = (path: string, { stamp, journal }: RecordFile): boolean =>
  stamp !== null && stamp === stampOf(path) && journal?.isCurrent() !== false

/**
 * One table of the current user. It keeps the rows in memory for as long as the file stays as it was, since
 * files are also replaced from outside. The rows it gives are the kept ones: never change them, and give only
 * copies away. Changes belong inside the queue, which answers once they are on the disk.
 */
export class Table<T extends object> {
  private held: Held<T> | null = null
  private coming = Promise.resolve()
  private ahead: { path: string; file: RecordFile; upToDate: boolean } | undefined

  constructor(
    private readonly folder: string,
    private readonly rules: TableRules<T>,
  ) {}

  get path(): string {
    return inDataRoot(this.folder, 'index.json')
  }

  /** All rows; none where the file is missing. Raises `FileBusy` while it can't be read. */
  rows(): readonly T[] {
    return this.open().rows
  }

  find(key: string): T | undefined {
    return this.rows().find((row) => this.rules.key(row) === key)
  }

  /** A new list of the rows that have the given members; an empty or absent one does not count. */
  where(filter: Partial<T> | null | undefined): T[] {
    const wanted = Object.entries(filter ?? {}).filter(([, value]) => value != null && value !== '')
    return this.rows().filter((row) => wanted.every(([key, value]) => row[key as keyof T] === value))
  }

  /** Replaces the whole table; answers the rows as they are kept from now on, in the same order. */
  replace(rows: readonly T[]): readonly T[] {
    if (!rows.every(this.rules.isRow)) throw new Error('这条记录不完整，没有保存')
    const held = this.open()
    // Rows that are kept already are up to date.
    held.rows = rows.map((row) => (isShared(row) ? row : toShared(this.renewed(row))))
    this.save(held)
    return held.rows
  }

  /** Adds a row at the end; answers the kept one. */
  add(row: T): T {
    const rows = this.rows()
    return this.replaceAt(rows, rows.length, row)
  }

  /** Puts the row in the place of the one with its key, else at the end; answers the kept one. */
  put(row: T): T {
    const rows = this.rows()
    const key = this.rules.isRow(row) ? this.rules.key(row) : null
    const index = rows.findIndex((other) => this.rules.key(other) === key)
    return this.replaceAt(rows, index < 0 ? rows.length : index, row)
  }

  /** Replaces one row by what `edit` makes of it; null, and nothing is written, when there is none. */
  edit(key: string, edit: (row: T) => T): T | null {
    const rows = this.rows()
    const index = rows.findIndex((row) => this.rules.key(row) === key)
    return index < 0 ? null : this.replaceAt(rows, index, edit(rows[index]!))
  }

  /**
   * Replaces every row for which `edit` answers another one; answers their number. Without any the file stays
   * untouched.
   */
  editAll(edit: (row: T) => T): number {
    const rows = this.rows()
    const next = rows.map(edit)
    const changed = next.filter((row, i) => row !== rows[i]).length
    if (changed > 0) this.replace(next)
    return changed
  }

  private replaceAt(rows: readonly T[], index: number, row: T): T {
    const next = [...rows]
    next[index] = row
    return this.replace(next)[index]!
  }

  /** Removes the matching rows and answers their number; without any the file stays untouched. */
  remove(matches: (row: T) => boolean): number {
    const rows = this.rows()
    const rest = rows.filter((row) => !matches(row))
    if (rest.length < rows.length) this.replace(rest)
    return rows.length - rest.length
  }

  /** Begins to read the file before anybody waits for it. */
  readAhead(): Promise<void> {
    const { path } = this
    let upToDate = true
    const look = (record: object) => {
      if (upToDate && this.rules.isRow(record)) upToDate = this.renewed(record) === record
    }
    this.coming = readAhead(path, this.shape, look)
      .then((file) => void (this.ahead = { path, file, upToDate }))
      // Whoever needs the rows reads the file himself, and tells what is wrong with it.
      .catch(() => undefined)
    return this.coming
  }

  /** Ends when the rows can be had without waiting for the disk. */
  ready(): Promise<void> {
    return this.coming
  }

  private open(): Held<T> {
    const { path, held, ahead } = this
    this.ahead = undefined
    // Of another path: changes may have come and gone through memory since it was read.
    const mine = held?.path === path ? held : null
    if (mine) {
      // Rows that are on their way to the disk are newer than any file.
      if (mine.rows !== mine.stored || mine.isFolding) return mine
      if (isCurrent(path, mine.file) && !mine.file.broken) return mine
    }
    if (ahead?.path === path && isCurrent(path, ahead.file))
      return this.hold(path, ahead.file, ahead.upToDate)
    const thorough = mine !== null && (mine.file.broken || mine.file.read.state === 'damaged')
    return this.hold(path, readRecordFile(path, this.shape, thorough))
  }

  private hold(path: string, file: RecordFile, upToDate = false): Held<T> {
    if (file.read.state === 'damaged') {
      console.warn(`[indexstore] 读取失败（保留原文件）：${path}`, file.read.error.message)
    }
    const rows = file.records.filter(this.rules.isRow)
    for (const row of rows) this.complete(row)
    if (file.lost) reportDamaged(path, rows.length > 0)
    const held: Held<T> = (this.held = { path, file, stored: rows, rows })
    const renewed = upToDate ? rows : rows.map((row) => this.renewed(row))
    if (renewed.some((row, i) => row !== rows[i])) {
      held.rows = renewed.map(toShared)
      this.save(held)
    }
    return held
  }

  private complete(row: T): void {
    const least: Partial<T> = this.rules.least?.(row) ?? {}
    for (const key in least) if (!Object.hasOwn(row, key)) Object.assign(row, { [key]: least[key] })
  }

  private save(held: Held<T>): void {
    const { path, file, rows } = held
    const write = async () => {
      try {
        await storeRecords(path, file, rows)
        held.stored = rows
      } catch (error) {
        if (error instanceof FileBusy) throw error
        logLine('store', `没能写入磁盘 ${path}：${errorText(error)}`)
        throw new Error('没能写入磁盘，这次没有保存。请看看磁盘是不是满了，再试一次', { cause: error })
      }
    }
    tableSaves.add(held, write, () => {
      if (this.held === held) this.held = null
    })
  }

  /** Some of its changes stand beside the file, which doesn't hold them yet. */
  get isUnfolded(): boolean {
    return this.held?.file.journal?.isUsed === true || fs.existsSync(journalOf(this.path))
  }

  /** Has the file take up the changes beside it, so that it is whole by itself. */
  async fold(isDue: (journal: Journal) => boolean = () => true): Promise<void> {
    await tableSaves.inTurn(async () => {
      if (!this.isUnfolded) return
      const held = this.open()
      const { path, file, stored } = held
      if (!file.journal || !isDue(file.journal)) return
      if (!file.journal.isUsed) {
        // The file holds them already.
        file.journal.stamp = await clearJournal(path, file.journal.stamp)
        return
      }
      held.isFolding = true
      await writeWhole(path, file, stored, FOLD_PATIENCE_MS).finally(() => (held.isFolding = false))
    })
  }

  private get shape(): Members {
    return this.rules.shape ?? {}
  }

  private renewed(row: T): T {
    return this.rules.renew?.(row) ?? row
  }
}
