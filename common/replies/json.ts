import { isRecord } from '../settings/normalize'
import { unescapeJson } from './backslashes'
import { withoutRepeats } from './repeats'

/**
 * Finds the JSON in a model's reply: in a fence or between words, an object or a list, with the small mistakes that
 * models make in it. Linear in time, also for hostile text.
 */

interface FoundJson {
  value: unknown
  /** The reply ended before the value did; what was whole by then is there. */
  isCut: boolean
}

const DEPTH_MAX = 60
/** Each may run to the end of the text. */
const LENIENT_TRIES = 8

const NONE = Symbol('none')

const LITERAL = /-?\d+(?:\.\d+)?(?:e[+-]?\d+)?(?![\w.])|true\b|false\b|none\b|null\b/iy
const LAST_WORD = /\w{1,9}$/y
const BARE_KEY = /\w{1,40}(?=\s{0,9}(?:[:：]|$))/iy
/** With the quote that ends each. */
const QUOTES = new Map([
  ['"', '"'],
  ["'", "'"],
  ['“', '”'],
])
const BLANKS = /\s*/y
/** What follows a quote that ends a value, as opposed to one that a text holds unescaped. */
const AFTER_IN_OBJECT =
  /\s*(?:$|\}|[,，]\s*(?:$|\}|\/[/*])|(?:[,，]\s*|(?<=\n\s{0,20}))(?:["'“][^"'”\n]{0,60}["'”]|[a-z_]\w{0,40})\s*[:：])/iy
const AFTER_IN_LIST = /\s*(?:$|\]|(?<=\n\s{0,20})["'“]|[,，]\s*(?:$|["'“{[\]\d-]|\/[/*]|true|false|null))/iy
const BARE_OBJECT = /\{\s{0,20}\w{1,40}\s{0,9}[:：]/iy
const FENCE = /`{3}|~{3}/y
/** The end of the reply, or what it says below its JSON. */
const WORDS = /$|(?<=\n\s{0,9})[^\s"'“”{}[\],，:：\w]/y
const AFTER_KEY = /\s*(?:$|[:：])/y

class Reader {
  isCut = false
  /** Whether an object with a key was begun: what breaks off in it is the reply's own JSON. */
  isObject = false
  private openLists = 0
  /** What was read last, which tells whether more was to come. */
  private last: 'all' | 'value' | 'nothing' = 'nothing'

  constructor(
    readonly text: string,
    public at: number,
    /** Quotes inside of texts needn't be escaped. */
    readonly isLenient: boolean,
    /** Where the last comment ends, so that none is searched for in vain from every place. */
    private readonly lastComment: number,
  ) {}

  value(depth: number, after: RegExp): unknown {
    this.blanks()
    const sign = this.text[this.at]
    if (sign === undefined) return this.ended()
    if (sign === '{' || sign === '[') {
      if (depth >= DEPTH_MAX) return NONE
      this.at++
      this.last = 'nothing'
      if (sign === '{') return this.object(depth + 1)
      this.openLists++
      const list = this.list(depth + 1)
      this.openLists--
      return list
    }
    this.last = 'value'
    if (QUOTES.has(sign)) return this.string(sign, after)
    const word = this.match(LITERAL)
    if (word === undefined) return testAt(LAST_WORD, this.text, this.at) ? this.ended() : NONE
    if (this.at === this.text.length) return this.ended()
    const literal = word.toLowerCase()
    if (literal === 'true' || literal === 'false') return literal === 'true'
    return literal === 'null' || literal === 'none' ? null : Number(word)
  }

  private object(depth: number): unknown {
    const members: [string, unknown][] = []
    for (;;) {
      if (this.closes('}') || this.isCut) return Object.fromEntries(members)
      const sign = this.text[this.at]
      const key =
        sign && QUOTES.has(sign)
          ? this.string(sign, AFTER_KEY)
          : this.isLenient
            ? (this.match(BARE_KEY) ?? NONE)
            : NONE
      if (this.isCut) return Object.fromEntries(members)
      if (typeof key !== 'string') return NONE
      this.blanks()
      const colon = this.text[this.at]
      if (colon === undefined) {
        this.isCut = true
        return Object.fromEntries(members)
      }
      if (colon !== ':' && colon !== '：') return NONE
      this.isObject = true
      this.at++
      const value = this.value(depth, AFTER_IN_OBJECT)
      if (value !== NONE) members.push([key, value])
      if (this.openLists === 0 && holdsAll(key, value, depth === 1 && members.length === 1)) this.last = 'all'
      if (this.isCut) return Object.fromEntries(members)
      if (value === NONE || !this.separated('}')) return NONE
    }
  }

  private list(depth: number): unknown {
    const elements: unknown[] = []
    for (;;) {
      if (this.closes(']') || this.isCut) return elements
      const value = this.value(depth, AFTER_IN_LIST)
      if (value !== NONE) elements.push(value)
      if (this.isCut) return elements
      if (value === NONE || !this.separated(']')) return NONE
    }
  }

  /** Takes the comma, or leaves the closing bracket; models forget a comma between lines. */
  private separated(close: string): boolean {
    this.blanks()
    const sign = this.text[this.at]
    if (sign === ',' || sign === '，') {
      this.at++
      this.last = 'nothing'
    } else if (sign !== undefined && sign !== close && !this.isOver()) {
      return (
        this.isLenient && /["'“{[\w-]/.test(sign) && this.text.slice(this.at - 20, this.at).includes('\n')
      )
    }
    return true
  }

  private closes(bracket: string): boolean {
    this.blanks()
    if (this.text[this.at] === bracket) {
      this.at++
      if (this.last === 'nothing') this.last = 'value'
      return true
    }
    if (this.isOver()) return true
    if (this.at >= this.text.length) this.isCut = true
    return false
  }

  /** Models forget the last brackets. Where a fence closes or the outermost list has ended, nothing more was to come. */
  private isOver(): boolean {
    if (this.last === 'nothing') return false
    return testAt(FENCE, this.text, this.at) || (this.last === 'all' && testAt(WORDS, this.text, this.at))
  }

  private string(open: string, after: RegExp): unknown {
    const { text } = this
    const quote = QUOTES.get(open)
    const start = this.at + 1
    let at = start
    for (; at < text.length; at++) {
      if (text[at] === '\\') at++
      else if (text[at] === quote && (!this.isLenient || testAt(after, text, at + 1))) {
        this.at = at + 1
        return unescapeJson(text.slice(start, at))
      }
    }
    return this.ended()
  }

  private ended(): typeof NONE {
    this.at = this.text.length
    this.isCut = true
    return NONE
  }

  /** White space and comments. */
  private blanks(): void {
    for (;;) {
      this.match(BLANKS)
      if (this.text.startsWith('//', this.at)) {
        const end = this.text.indexOf('\n', this.at)
        this.at = end < 0 ? this.text.length : end
      } else if (this.text.startsWith('/*', this.at) && this.lastComment >= this.at + 2) {
        this.at = this.text.indexOf('*/', this.at + 2) + 2
      } else return
    }
  }

  private match(pattern: RegExp): string | undefined {
    pattern.lastIndex = this.at
    const found = pattern.exec(this.text)?.[0]
    if (found !== undefined) this.at += found.length
    return found
  }
}

/** Whether a list is all that there is to say, as opposed to "basic" beside "similar" and to the places of one photo. */
const holdsAll = (name: string, value: unknown, isAlone: boolean): boolean =>
  /s$/i.test(name) && Array.isArray(value) && (isAlone || isRecord(value[0]))

function testAt(pattern: RegExp, text: string, at: number): boolean {
  pattern.lastIndex = at
  return pattern.test(text)
}

interface Span extends FoundJson {
  start: number
  end: number
}

/** All objects and lists that stand side by side in the text. */
function spansIn(text: string): Span[] {
  const spans: Span[] = []
  let tries = LENIENT_TRIES
  const lastComment = text.lastIndexOf('*/')
  const opening = /[{[]/g
  for (let open = opening.exec(text); open; open = opening.exec(text)) {
    const start = open.index
    const strict = new Reader(text, start, false, lastComment)
    let value = strict.value(0, AFTER_IN_LIST)
    let reader = strict
    if (
      (value === NONE || strict.isCut) &&
      tries > 0 &&
      (strict.at > start + 1 || testAt(BARE_OBJECT, text, start))
    ) {
      tries--
      const lenient = new Reader(text, start, true, lastComment)
      const other = lenient.value(0, AFTER_IN_LIST)
      // Of two that broke off, the stricter one took less for granted.
      if (other !== NONE && (value === NONE || !lenient.isCut)) {
        value = other
        reader = lenient
      }
    }
    const isEmpty = reader.isCut && Object.keys(value as object).length === 0
    if (value !== NONE && !isEmpty) spans.push({ value, isCut: reader.isCut, start, end: reader.at })
    const before = spans.at(-1)
    // The next one of a row has only just begun.
    if (isEmpty && before && !/[^\s,，]/.test(text.slice(before.end, start))) before.isCut = true
    // A part of an object that can't be read must not pass for the whole.
    if (value === NONE && strict.isObject) return []
    if (reader.isCut) break
    opening.lastIndex = Math.max(reader.at, start + 1)
  }
  return spans
}

/** What tells the parts of a whole apart; two versions of the same thing have the same. */
const nameOf = (value: unknown): unknown => {
  const { title, no } = value as Record<string, unknown>
  return title ?? no
}

/** Objects with members of the same names, or lists of as many such objects. */
function haveSameForm(one: unknown, other: unknown): boolean {
  if (Array.isArray(one) && Array.isArray(other))
    return one.length === other.length && isRecord(one[0]) && haveSameForm(one[0], other[0])
  if (!isRecord(one) || !isRecord(other)) return false
  const names = Object.keys(one)
  return (
    names.length > 0 &&
    names.length === Object.keys(other).length &&
    names.every((name) => Object.hasOwn(other, name))
  )
}

/** A model that finds its mistake writes the whole object once more, which needn't be longer. */
const isNewVersion = (span: Span, before: Span): boolean =>
  !span.isCut && haveSameForm(span.value, before.value)

/**
 * The last version of the largest object or list of the reply. Objects that follow each other directly are a list, and
 * so are those with names of their own, each under its heading.
 */
export function findJson(reply: string | null | undefined): FoundJson | null {
  const text = reply ?? ''
  const spans = withoutRepeats(spansIn(text), ({ start, end }) => text.slice(start, end).trimEnd())
  const [first] = spans
  if (!first) return null
  const areObjects = spans.length > 1 && spans.every(({ value }) => isRecord(value))
  const names = new Set(areObjects ? spans.map(({ value }) => nameOf(value)) : [])
  const isRow =
    areObjects &&
    ((names.size === spans.length && !names.has(undefined)) ||
      spans.every(({ start }, i) => i === 0 || !/[^\s,，]/.test(text.slice(spans[i - 1]!.end, start))))
  if (isRow) return { value: spans.map(({ value }) => value), isCut: spans.at(-1)!.isCut }
  const { value, isCut } = spans.reduce((best, span) =>
    isNewVersion(span, best) || span.end - span.start > best.end - best.start ? span : best,
  )
  return { value, isCut }
}

/** The JSON of a reply that is there to its end, else null. */
export function readJson(reply: string | null | undefined): unknown {
  const found = findJson(reply)
  return found && !found.isCut ? found.value : null
}
