import { reportDamaged } from '../base/damaged'
import { inDataRoot } from '../base/dataRoot'
import { errorText } from '../base/log'
import { readRecordFile, stampOf, writeRecordFile, type RecordFile } from './recordFile'

interface TableRules<T> {
  /** What tells the rows apart. */
  key: (row: T) => string
  /** Anything else in the file is skipped. */
  isRow: (value: unknown) => value is T
  /** Brings rows of earlier versions up to date; answers the same list when there was nothing to do. */
  clean?: (rows: T[]) => T[]
}

interface Held<T> {
  path: string
  file: RecordFile
  rows: readonly T[]
}

/**
 * One table of the current user. It keeps the rows in memory for as long as the file stays as it was, since
 * files are also replaced from outside. The rows it gives are the kept ones: never change them, and give only
 * copies away. Changes belong inside the queue.
 */
export class Table<T extends object> {
  private held: Held<T> | null = null

  constructor(
    private readonly folder: string,
    private readonly rules: TableRules<T>,
  ) {}

  get path(): string {
    return inDataRoot(this.folder, 'index.json')
  }

  /** All rows; a file that is missing or can't be read counts as empty and stays as it is. */
  rows(): readonly T[] {
    return this.open().rows
  }

  /** All rows, for a change: where the file can't be read, the change has to fail. */
  rowsToChange(): readonly T[] {
    const { file, rows } = this.open()
    if (file.read.state === 'unreadable') {
      const { error } = file.read
      throw new Error(`数据文件正被占用或打不开，这次没有保存，请稍后再试（${error.message}）`, {
        cause: error,
      })
    }
    return rows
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
    const { path, file } = this.open()
    const next = this.write(path, this.cleaned(rows as T[]), file)
    const kept = next.records as T[]
    this.held = { path, file: next, rows: kept }
    return kept
  }

  /** Adds a row at the end; answers the kept one. */
  add(row: T): T {
    const rows = this.rowsToChange()
    return this.replaceAt(rows, rows.length, row)
  }

  /** Puts the row in the place of the one with its key, else at the end; answers the kept one. */
  put(row: T): T {
    const rows = this.rowsToChange()
    const key = this.rules.isRow(row) ? this.rules.key(row) : null
    const index = rows.findIndex((other) => this.rules.key(other) === key)
    return this.replaceAt(rows, index < 0 ? rows.length : index, row)
  }

  /** Replaces one row by what `edit` makes of it; null, and nothing is written, when there is none. */
  edit(key: string, edit: (row: T) => T): T | null {
    const rows = this.rowsToChange()
    const index = rows.findIndex((row) => this.rules.key(row) === key)
    return index < 0 ? null : this.replaceAt(rows, index, edit(rows[index]!))
  }

  /**
   * Replaces every row for which `edit` answers another one; answers their number. Without any the file stays
   * untouched.
   */
  editAll(edit: (row: T) => T): number {
    const rows = this.rowsToChange()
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
    const rows = this.rowsToChange()
    const rest = rows.filter((row) => !matches(row))
    if (rest.length < rows.length) this.replace(rest)
    return rows.length - rest.length
  }

  private open(): Held<T> {
    const { path, held } = this
    if (held?.path === path && held.file.stamp !== null && held.file.stamp === stampOf(path)) return held
    this.held = null
    let file = readRecordFile(path)
    if (file.read.state === 'damaged' || file.read.state === 'unreadable') {
      console.warn(`[indexstore] 读取失败（保留原文件）：${path}`, file.read.error.message)
    }
    // The last whole version may stand in for it.
    if (file.read.state === 'damaged' && file.records.length === 0) reportDamaged(path)
    let rows = file.records.filter(this.rules.isRow)
    const cleaned = this.cleaned(rows)
    if (cleaned !== rows) {
      file = this.write(path, cleaned, file)
      rows = file.records as T[]
    }
    this.held = { path, file, rows }
    return this.held
  }

  private write(path: string, rows: readonly T[], before: RecordFile): RecordFile {
    try {
      return writeRecordFile(path, rows, before)
    } catch (error) {
      throw new Error(`没能写入磁盘，这次没有保存。请看看磁盘是不是满了，再试一次（${errorText(error)}）`, {
        cause: error,
      })
    }
  }

  private cleaned(rows: T[]): T[] {
    return this.rules.clean?.(rows) ?? rows
  }
}
