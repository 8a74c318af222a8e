import { isRecord } from '../../common/settings/normalize'

/**
 * The types of a stored record's members. Backups that somebody has edited, and other programs, may bring a number in the
 * place of a text, and the first `trim` of it would take down the whole screen at every start.
 */
export type Shape = 'text' | 'number' | 'flag' | 'any' | readonly [Shape] | Members
export type Members = { readonly [member: string]: Shape }

/** The shape of a type: the compiler asks for every member of it. `any` leaves one as it comes. */
type ShapeOf<T> =
  | 'any'
  | ([T] extends [string | null | undefined]
      ? 'text'
      : [T] extends [number | null | undefined]
        ? 'number'
        : [T] extends [boolean | null | undefined]
          ? 'flag'
          : NonNullable<T> extends readonly (infer Item)[]
            ? readonly [ShapeOf<Item>]
            : { readonly [K in keyof NonNullable<T>]-?: ShapeOf<NonNullable<T>[K]> })

/** The members of a type, every one of them. */
export type MembersOf<T> = Exclude<ShapeOf<T>, string>

/** For records whose members have names of their own, such as the scripts of a board. */
export const EACH = '*'

/** Brings a value and everything in it to its type, in place; what can't be brought there counts as nothing. */
export function toShape(value: unknown, shape: Shape): unknown {
  if (shape === 'any') return value
  if (shape === 'text') return toText(value)
  if (shape === 'number') return typeof value === 'number' || value === null ? value : Number(value) || 0
  if (shape === 'flag')
    return typeof value === 'boolean' || value === null ? value : value === 1 || value === 'true'
  if (isList(shape)) return Array.isArray(value) ? eachTo(value, shape[0]) : []
  return isRecord(value) ? membersTo(value, shape) : undefined
}

const isList = (shape: Shape): shape is readonly [Shape] => Array.isArray(shape)

function toText(value: unknown): string {
  if (typeof value === 'string') return value
  return typeof value === 'number' || typeof value === 'boolean' ? String(value) : ''
}

function eachTo(list: unknown[], shape: Shape): unknown[] {
  const typed = list.map((item) => toShape(item, shape))
  if (typed.every((item, at) => item === list[at] && item !== undefined)) return list
  return typed.filter((item) => item !== undefined)
}

/** What the shape says of a member. */
export const memberOf = (shape: Members, key: string): Shape =>
  (Object.hasOwn(shape, key) ? shape[key] : shape[EACH]) ?? 'any'

/** Members that are missing stay missing; `except` names some that are looked at later. */
export function membersTo<T extends object>(given: T, shape: Members, except: readonly string[] = []): T {
  const record = given as Record<string, unknown>
  for (const key in record) {
    const member = except.includes(key) ? 'any' : memberOf(shape, key)
    if (member === 'any') continue
    const typed = toShape(record[key], member)
    if (typed === undefined) delete record[key]
    else if (typed !== record[key]) record[key] = typed
  }
  return given
}
