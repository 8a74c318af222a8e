// Carries values between the main process and a page unchanged: what JSON would drop or bend (absent values, NaN,
// dates, byte arrays …) is marked in the text, and the bytes travel beside it, never as text.

export type Packed = { text: string; bytes: Uint8Array[] }

/**
 * A marked value is an object whose member `$` tells its kind: undefined travels as {"$":"u"}.
 */
const MARK = '$'
/**
 * Names that `markObject` writes, each with what `view` builds from it. A buffer or view whose
 * name is absent here can be packed but is refused on unpacking.
 */
const VIEWS = {
  ArrayBuffer,
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
  BigInt64Array,
  BigUint64Array,
  DataView,
}
type ViewName = keyof typeof VIEWS

const refuse = (): never => {
  throw new Error('An object could not be cloned.')
}

/** Whether JSON alone keeps the value exactly; then the fast built-in path serves. */
function isPlain(value: unknown): boolean {
  if (value === null) return true
  if (typeof value === 'string' || typeof value === 'boolean') return true
  // JSON would write NaN and the infinities as null, and -0 as 0.
  if (typeof value === 'number') return Number.isFinite(value) && !Object.is(value, -0)
  if (typeof value !== 'object') return false
  if (Array.isArray(value)) {
    // Counting by index also reads the holes of a sparse array. They come out as undefined, which
    // is not plain, whereas `every` would skip them.
    for (let i = 0; i < value.length; i++) if (!isPlain(value[i])) return false
    return true
  }
  const prototype: unknown = Object.getPrototypeOf(value)
  if (prototype !== Object.prototype && prototype !== null) return false
  const record = value as Record<string, unknown>
  for (const key of Object.keys(record)) {
    if (key === MARK || key === 'toJSON' || !isPlain(record[key])) return false
  }
  return true
}

/**
 * Builds a copy that JSON can carry and leaves `value` as it is. Byte parts are appended to
 * `bytes`, one list shared by the whole walk.
 */
function mark(value: unknown, bytes: Uint8Array[]): unknown {
  switch (typeof value) {
    case 'string':
    case 'boolean':
      return value
    case 'undefined':
      return { [MARK]: 'u' }
    case 'number':
      if (Number.isFinite(value) && !Object.is(value, -0)) return value
      // String(-0) is '0', so the sign is written by hand; Number('-0') brings it back.
      return { [MARK]: 'n', v: Object.is(value, -0) ? '-0' : String(value) }
    case 'bigint':
      return { [MARK]: 'b', v: String(value) }
    case 'object':
      return value === null ? null : markObject(value, bytes)
    default:
      return refuse()
  }
}

function markObject(value: object, bytes: Uint8Array[]): unknown {
  if (Array.isArray(value)) return Array.from(value, (item) => mark(item, bytes))
  if (ArrayBuffer.isView(value) || value instanceof ArrayBuffer) {
    const view = ArrayBuffer.isView(value)
    // These parts share memory with the value, so it must not change before they are sent. Only
    // the viewed range goes: three elements of a Uint16Array at byte offset 2 give 6 bytes from
    // offset 2.
    bytes.push(
      view ? new Uint8Array(value.buffer, value.byteOffset, value.byteLength) : new Uint8Array(value),
    )
    // '[object Uint8Array]' becomes 'Uint8Array'. A Node Buffer gives the same name and so arrives
    // as a plain Uint8Array.
    const name = Object.prototype.toString.call(value).slice(8, -1)
    return { [MARK]: 'a', t: name, i: bytes.length - 1 }
  }
  if (value instanceof Date) return { [MARK]: 'd', v: value.getTime() }
  if (value instanceof Map) return { [MARK]: 'm', v: mark([...value], bytes) }
  if (value instanceof Set) return { [MARK]: 's', v: mark([...value], bytes) }
  // Other members of an error, such as `cause`, are left behind, and a TypeError arrives as an
  // Error with that name.
  if (value instanceof Error) return { [MARK]: 'e', n: value.name, m: value.message, s: value.stack }
  // A promise has no members of its own to list and would silently arrive as an empty object.
  if (value instanceof Promise) return refuse()
  // Without a prototype, a member named __proto__ is a member like any other.
  const out = Object.create(null) as Record<string, unknown>
  for (const [key, member] of Object.entries(value)) out[key] = mark(member, bytes)
  // An object with its own `$` would be taken for a mark, so it travels as pairs: { $: 1 } becomes
  // {"$":"o","v":[["$",1]]}.
  return MARK in out ? { [MARK]: 'o', v: Object.entries(out) } : out
}

type Marked = { v: never; t: ViewName; i: number; n: string; m: string; s: string }

/**
 * Works in place, on a tree that JSON.parse has just made and nobody else holds.
 */
function restore(node: unknown, bytes: Uint8Array[]): unknown {
  if (typeof node !== 'object' || node === null) return node
  const record = node as Record<string, unknown>
  if (!Array.isArray(node) && Object.hasOwn(record, MARK)) return restoreMarked(record as never, bytes)
  for (const key of Object.keys(record)) record[key] = restore(record[key], bytes)
  return node
}

function restoreMarked(node: Marked & Record<typeof MARK, string>, bytes: Uint8Array[]): unknown {
  switch (node[MARK]) {
    case 'n':
      return Number(node.v)
    case 'b':
      return BigInt(node.v)
    case 'd':
      // The time of an invalid date is NaN, which JSON has turned into null.
      return new Date(node.v === null ? NaN : node.v)
    case 'm':
      return new Map(restore(node.v, bytes) as [unknown, unknown][])
    case 's':
      return new Set(restore(node.v, bytes) as unknown[])
    case 'a':
      return view(node.t, bytes[node.i])
    case 'e':
      return Object.assign(new Error(node.m), { name: node.n, stack: node.s })
    case 'o': {
      const entries = node.v as [string, unknown][]
      // Only the members are restored; running `restore` over the finished object would take its
      // `$` for a mark again.
      return Object.fromEntries(entries.map(([key, member]) => [key, restore(member, bytes)]))
    }
    // The mark 'u' ends here as well.
    default:
      return undefined
  }
}

function view(name: ViewName, part: Uint8Array | undefined): unknown {
  if (!part || !Object.hasOwn(VIEWS, name)) return refuse()
  // The receiver gets a buffer of exactly its bytes, as if it had made the array itself; big parts already have one.
  const whole = part.byteOffset === 0 && part.byteLength === part.buffer.byteLength
  const buffer = (whole ? part : new Uint8Array(part)).buffer as ArrayBuffer
  if (name === 'ArrayBuffer') return buffer
  const View = VIEWS[name] as new (buffer: ArrayBuffer) => ArrayBufferView
  return new View(buffer)
}

/**
 * The first letter of the text names the way back: 5 becomes 'j5' and needs only JSON.parse,
 * undefined becomes 'm{"$":"u"}' and goes through `restore`.
 */
export function pack(value: unknown): Packed {
  try {
    if (isPlain(value)) return { text: 'j' + JSON.stringify(value), bytes: [] }
    const bytes: Uint8Array[] = []
    return { text: 'm' + JSON.stringify(mark(value, bytes)), bytes }
  } catch (error) {
    // A list that contains itself has no end; the pages exchange plain data only.
    if (error instanceof RangeError) return refuse()
    throw error
  }
}

export function unpack({ text, bytes }: Packed): unknown {
  const value: unknown = JSON.parse(text.slice(1))
  return text.startsWith('j') ? value : restore(value, bytes)
}
