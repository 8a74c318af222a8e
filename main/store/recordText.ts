import { transcode } from 'node:buffer'
import { isRecord } from '../../common/settings/normalize'
import { memberOf, membersTo, toShape, type Members, type Shape } from '../base/shape'

/**
 * A table is the two-space-indented JSON of { v: 1, data: [records] }. Some hold hundreds of megabytes and change by
 * one record at a time, so each record remembers the bytes that stand for it, and only a changed record is turned into
 * text again. Reading is as sparing: of a long member only the place is noted, and it is parsed when somebody asks for
 * it.
 */
const HEAD = Buffer.from('{\n  "v": 1,\n  "data": [')
const TAIL = Buffer.from('\n  ]\n}')
const COMMA = Buffer.from(',')
const [LINE, SPACE, QUOTE, COLON, OPEN, CLOSE] = [10, 0x20, 0x22, 0x3a, 0x7b, 0x7d]
/** How far in the members of a record stand. */
const DEEP = 6

/** Up to here a member costs less as it is than the care for it. */
const SHORT = 1000

/** Bytes of the records that were read or written; those records are shared and must never change. */
const bytesOf = new WeakMap<object, Buffer>()

/** Is told when a member that was left for later turns out to be damaged. */
type Complain = () => void

interface Reading {
  /** The types of a record's members. */
  shape: Members
  complain: Complain
}

export const AS_IT_IS: Reading = { shape: {}, complain: () => {} }

/** The records of a file, in whatever form; `thorough` leaves nothing unread. */
export function parseRecords(bytes: Buffer, reading: Reading, thorough = false): unknown[] {
  try {
    const records = [...recordsIn(bytes, reading)]
    if (!thorough || records.every(isWhole)) return records
  } catch {
    // Older files may be laid out differently.
  }
  return parseWhole(bytes, reading.shape)
}

/** Older files may hold the bare list. */
export function parseWhole(bytes: Buffer, shape: Members = {}): unknown[] {
  const value = JSON.parse(bytes.toString('utf8')) as { data?: unknown } | null
  const records = value?.data ?? value ?? []
  if (!Array.isArray(records)) throw new Error('文件内容不是列表')
  return records.map((record: unknown) => (isRecord(record) ? membersTo(record, shape) : record))
}

/** Whether nothing of a record is damaged, also of what was left for later. */
export function isWhole(record: object): boolean {
  try {
    JSON.parse(decode(bytesOf.get(record)!))
    return true
  } catch {
    return false
  }
}

const BEGIN = Buffer.from('\n    {')
const END = Buffer.from('\n    }')

/**
 * What can still be read of a damaged file of our form: its records without their damaged members. Only records begin
 * and end so far in.
 */
export function rescue(bytes: Buffer, shape: Members): object[] {
  const records: object[] = []
  for (let at = bytes.indexOf(BEGIN); at >= 0; at = bytes.indexOf(BEGIN, at + 1)) {
    const next = bytes.indexOf(BEGIN, at + 1)
    const mine = bytes.subarray(at, next < 0 ? undefined : next)
    const end = mine.indexOf(END)
    try {
      const whole = end < 0 ? mine : mine.subarray(0, end)
      const alone = Buffer.concat([HEAD, end < 0 || whole.includes(0) ? frontOf(whole) : whole, END, TAIL])
      for (const record of recordsIn(alone, { ...AS_IT_IS, shape })) records.push(readable(record))
    } catch {
      // Nothing of this one can be trusted.
    }
  }
  return records
}

const MEMBER = Buffer.from('\n      "')

/**
 * The members in front of the damage. What follows may belong to the next record: zeros can have taken the end of this one
 * with the beginning of that, and the child would find the photos of other homework.
 */
function frontOf(record: Buffer): Buffer {
  const zero = record.indexOf(0)
  const last = record.lastIndexOf(MEMBER, zero < 0 ? undefined : zero)
  // Without the comma in front of the damaged one.
  return record.subarray(0, last - 1)
}

function readable<T extends object>(value: T): T {
  const kept = {} as T
  for (const key in value) {
    try {
      const member = value[key]
      kept[key] = isRecord(member) ? readable(member) : member
    } catch {
      // It is missing from now on, as if it had never been made.
    }
  }
  return kept
}

/** One by one, so that nobody has to wait for all; raises for any other form than our own. */
export function* recordsIn(bytes: Buffer, { shape, complain }: Reading): Generator<object> {
  const end = bytes.length - TAIL.length
  const isOurs =
    end > HEAD.length && bytes.subarray(0, HEAD.length).equals(HEAD) && bytes.subarray(end).equals(TAIL)
  if (!isOurs) throw new Error('unknown layout')
  for (let from = HEAD.length; from < end; from += COMMA.length) {
    const members = membersOf(bytes, from, end, DEEP)
    const to = members.pop()!
    const own = bytes.subarray(from, to)
    // A failing disk leaves them. Whatever was left for later could hide that a part of the file is gone.
    if (own.includes(0)) throw new Error('damaged')
    const places = members.map((at) => at - from)
    const record = objectOf(own, places, DEEP, complain, shape)
    bytesOf.set(record, own)
    yield record
    from = to
  }
}

/**
 * Where the lines begin that open a member of the object behind `from`, whose members stand `deep` spaces in, and at
 * last where it ends. A line feed never stands inside a JSON text, so the indentation alone tells; whatever is laid out
 * differently doesn't parse.
 */
function membersOf(bytes: Buffer, from: number, end: number, deep: number): number[] {
  const places: number[] = []
  for (let at = bytes.indexOf(LINE, from + 1); at >= 0 && at < end; at = bytes.indexOf(LINE, at + 1)) {
    const first = bytes[at + deep - 1]
    if (first === CLOSE) return [...places, at + deep]
    if (first !== SPACE) break
    if (bytes[at + deep + 1] === QUOTE) places.push(at)
  }
  throw new Error('unknown layout')
}

/** An object whose long members are parsed when somebody asks for them. */
function objectOf(
  bytes: Buffer,
  members: number[],
  deep: number,
  complain: Complain,
  shape: Members,
): object {
  const late: [key: string, value: Buffer][] = []
  const parts: Buffer[] = []
  let done = 0
  for (const [i, from] of members.entries()) {
    const next = members[i + 1]
    // Behind all but the last stands a comma.
    const to = next === undefined ? bytes.lastIndexOf(LINE) : next - 1
    if (to - from < SHORT) continue
    const key = from + deep + 2
    const colon = bytes.indexOf(QUOTE, key) + 1
    if (bytes[colon] !== COLON) throw new Error('unknown layout')
    late.push([bytes.toString('utf8', key, colon - 1), bytes.subarray(colon + 1, to)])
    parts.push(bytes.subarray(done, colon + 1), ZERO)
    done = to
  }
  parts.push(bytes.subarray(done))
  const object = JSON.parse(decode(Buffer.concat(parts))) as object
  const later = late.map(([key]) => key)
  membersTo(object, shape, later)
  for (const [key, value] of late) {
    leaveForLater(object, key, () => valueOf(value, deep + 2, complain, memberOf(shape, key)), complain)
  }
  return object
}

const ZERO = Buffer.from('0')

/** Looks like any member. What was parsed is kept as long as there is room for it. */
function leaveForLater(object: object, key: string, read: () => unknown, complain: Complain): void {
  let kept: WeakRef<object> | undefined
  const get = () => {
    const known = kept?.deref()
    if (known) return known
    try {
      const value = read()
      if (typeof value === 'object' && value !== null) kept = new WeakRef(value)
      return value
    } catch (error) {
      complain()
      throw new Error('这条记录的文件损坏了，暂时打不开', { cause: error })
    }
  }
  Object.defineProperty(object, key, { get, enumerable: true, configurable: true })
}

function valueOf(bytes: Buffer, deep: number, complain: Complain, shape: Shape): unknown {
  try {
    const members = shape === 'any' ? {} : shape
    // Behind the colon stands a space.
    if (bytes[1] === OPEN && isRecord(members)) {
      return objectOf(bytes, membersOf(bytes, 0, bytes.length, deep).slice(0, -1), deep, complain, members)
    }
  } catch {
    // Somebody has laid it out differently.
  }
  return toShape(JSON.parse(decode(bytes)), shape)
}

/** Several times as fast as `toString` for Chinese text; raises for bytes that are no UTF-8. */
const decode = (bytes: Buffer): string => transcode(bytes, 'utf8', 'utf16le').toString('utf16le')

/** Whether a word can stand anywhere in a record; costs far less than looking for it in the record itself. */
export const mayHold = (record: object, word: Buffer): boolean => bytesOf.get(record)?.includes(word) ?? true

/** What is stored behind each place of a word in a record, as cheap to have; nothing where it can't be told. */
export function behind(record: object, word: Buffer, length: number): string[] | undefined {
  const bytes = bytesOf.get(record)
  if (!bytes) return undefined
  const found: string[] = []
  for (let at = bytes.indexOf(word); at >= 0; at = bytes.indexOf(word, at + word.length))
    found.push(bytes.toString('utf8', at + word.length, at + length))
  return found
}

export const isShared = (record: object): boolean => bytesOf.has(record)

/** The record as it is kept from now on: one that shares nothing with objects that a caller may still hold. */
export function toShared<T extends object>(record: T): T {
  if (isShared(record)) return record
  const text = JSON.stringify({ v: 1, data: [record] }, null, 2)
  const [shared] = recordsIn(Buffer.from(text), AS_IT_IS)
  return shared as T
}

/** The file of these records, all of them shared ones, in parts that nobody has to join. */
export function partsOf(records: readonly object[]): Buffer[] {
  if (records.length === 0) return [Buffer.from(JSON.stringify({ v: 1, data: [] }, null, 2))]
  return [...records.flatMap((record, i) => [i ? COMMA : HEAD, bytesOf.get(record)!]), TAIL]
}
