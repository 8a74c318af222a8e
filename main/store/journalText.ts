import { crc32 } from 'node:zlib'
import { isRecord } from '../../common/settings/normalize'
import type { Members } from '../base/shape'
import { AS_IT_IS, partsOf, recordsIn } from './recordText'

/**
 * The text of a journal: the changes of a large table since its file was written, one entry for each save.
 *
 *     1f2e3d4c {"of":"114000123-5b6a7988","begun":1766724376000,"no":3,"changed":["a1"],"bytes":102332}
 *     { "v": 1, "data": [ … the changed records, as in the table itself … ] }
 *
 * - In front stands the checksum of the rest of the entry. An entry counts when that is right; one that a crash cut
 *   short was never reported as stored.
 * - `of` names the content of the very table that the entries change; for any other content they mean nothing.
 * - `of`, `begun` and the number bind an entry to its journal and its place in it: old blocks of the disk that show up
 *   behind the end after a power cut can't pass for entries, and a missing one is noticed.
 * - An entry says what is, not what to do, so that those behind a damaged one still count.
 * - Before another table takes the place of this one, a last entry names the content that holds all changes (`into`).
 *   Where that stands beside the journal, the application ended just before the journal was removed.
 * - Each begins a block of its own, since a power cut can destroy the whole block that is being written.
 */
const BLOCK = 4096
const [LINE, SPACE, OPEN] = [0x0a, 0x20, 0x7b]
/** The checksum and the space behind it. */
const SUM = 9

interface Head {
  of: string
  begun: number
  no: number
  /** The names of the records that follow. */
  changed: string[]
  /** The names of all records of the table, where they aren't the same as before. */
  order?: string[]
  into?: string
  bytes: number
}

/** What binds an entry to its journal. */
type Place = Pick<Head, 'of' | 'begun' | 'no'>

interface Entry extends Head {
  table: Buffer
}

const sumOf = (bytes: Buffer): string => crc32(bytes).toString(16).padStart(8, '0')

/** The very content of a table file. */
export interface TableFile {
  file: string
  size: number
  sum: number
}

export const contentOf = ({ size, sum }: TableFile): string => `${size}-${sum.toString(16)}`

/** Records in their order, each by a name of its own. */
export type Named = ReadonlyMap<string, object>

/** The tables tell their records apart by an id or a day. Where one comes twice, a number is added to it. */
export function named(records: readonly unknown[]): Named {
  const all = new Map<string, object>()
  for (const record of records.filter(isRecord)) {
    const name = String(record.id ?? record.date)
    let free = name
    for (let n = 2; all.has(free); n++) free = `${name}#${n}`
    all.set(free, record)
  }
  return all
}

/**
 * The entry that leads from the records `before` to those `after`, all of them shared ones; nothing when it would be
 * longer than `room`.
 */
export function entryText(place: Place, before: Named, after: Named, room: number): Buffer | undefined {
  const changed = [...after].filter(([name, record]) => before.get(name) !== record)
  const parts = changed.length > 0 ? partsOf(changed.map(([, record]) => record)) : []
  const bytes = parts.reduce((sum, part) => sum + part.length, 0)
  if (bytes > room) return undefined
  const order = [...after.keys()]
  const former = [...before.keys()]
  const isMoved = order.length !== former.length || order.some((name, i) => name !== former[i])
  const text = textOf(
    { ...place, changed: changed.map(([name]) => name), ...(isMoved && { order }), bytes },
    parts,
  )
  return text.length > room ? undefined : text
}

/** The entry that says which table takes up those before it. */
export const lastText = (place: Place, into: TableFile): Buffer =>
  textOf({ ...place, changed: [], into: contentOf(into), bytes: 0 }, [])

function textOf(head: Head, parts: Buffer[]): Buffer {
  const text = Buffer.concat([Buffer.from(`${JSON.stringify(head)}\n`), ...parts])
  const length = Math.ceil((SUM + text.length) / BLOCK) * BLOCK
  return Buffer.concat([Buffer.from(`${sumOf(text)} `), text, Buffer.alloc(length - SUM - text.length, LINE)])
}

function entryAt(bytes: Buffer, at: number): Entry | undefined {
  const from = at + SUM
  if (bytes[from - 1] !== SPACE || bytes[from] !== OPEN) return undefined
  const table = bytes.indexOf(LINE, from) + 1
  try {
    const head = JSON.parse(bytes.toString('utf8', from, table)) as Head
    const end = table + head.bytes
    if (end > bytes.length || sumOf(bytes.subarray(from, end)) !== bytes.toString('latin1', at, from - 1))
      return undefined
    return { ...head, table: bytes.subarray(table, end) }
  } catch {
    return undefined
  }
}

export interface Changes {
  of: string
  /** The content that was to take them up, where nothing has changed since. */
  into?: string
  begun: number
  /** The number of the last entry. */
  no: number
  /** Where the next one belongs. */
  end: number
  /** None is missing between them. */
  isWhole: boolean
  entries: Entry[]
}

/** What a journal says; nothing when no entry of it is whole. Those behind a damaged one count. */
export function changesIn(bytes: Buffer): Changes | undefined {
  let found: Changes | undefined
  for (let at = 0; at < bytes.length;) {
    const entry = entryAt(bytes, at)
    if (!entry || (found && !isNext(entry, found))) {
      at += BLOCK
      continue
    }
    const { of, begun, no, into, table } = entry
    at += Math.ceil((table.byteOffset + table.length - bytes.byteOffset - at) / BLOCK) * BLOCK
    found ??= { of, begun, no: 0, end: 0, isWhole: true, entries: [] }
    found.isWhole &&= no === found.no + 1
    found.entries.push(entry)
    Object.assign(found, { no, into, end: at })
  }
  return found
}

const isNext = (entry: Entry, { of, begun, no }: Changes): boolean =>
  entry.of === of && entry.begun === begun && entry.no > no

/** The records of a table with the changes of its journal. */
export function replay(records: readonly unknown[], { entries }: Changes, shape: Members): object[] {
  let all = new Map(named(records))
  for (const { changed, order, table } of entries) {
    const next = changed.length > 0 ? [...recordsIn(table, { ...AS_IT_IS, shape })] : []
    changed.forEach((name, i) => all.set(name, next[i]!))
    if (order) all = new Map(order.flatMap((name) => (all.has(name) ? [[name, all.get(name)!]] : [])))
  }
  return [...all.values()]
}
