/** Reads the JSON that models write around questions, with the small mistakes that they make in it. */

/** Also one that never ends, so that a search never starts anew inside it. */
const STRING = String.raw`"[^"\\]*(?:\\[^][^"\\]*)*(?:"|\\?$)`
const STRING_OR_COMMENT = new RegExp(String.raw`${STRING}|//[^\n]*|/\*[^]*?(?:\*/|$)`, 'g')
const STRING_OR_LOOSE_COMMA = new RegExp(String.raw`${STRING}|,(?=\s*[}\]])`, 'g')
const ESCAPE_OR_CONTROL = /\\(?:u[\da-fA-F]{4}|["\\/bfnrt])|\\|[\0-\x1f]/g

/** Comments and trailing commas go; a backslash that means nothing to JSON begins a formula. */
const repaired = (json: string): string =>
  json
    .replace(STRING_OR_COMMENT, (piece) =>
      piece.startsWith('"')
        ? piece.replace(ESCAPE_OR_CONTROL, (mark) => (mark.length > 1 ? mark : mark === '\\' ? '\\\\' : ''))
        : '',
    )
    .replace(STRING_OR_LOOSE_COMMA, (piece) => (piece === ',' ? '' : piece))

function parsed(json: string): unknown {
  try {
    return JSON.parse(json)
  } catch {
    return undefined
  }
}

function closingFence(reply: string, from: number): number | undefined {
  const end = reply.lastIndexOf('```')
  return end > from ? end : undefined
}

/** The list under `key` in the reply's object, whatever stands around the object; empty when there is none. */
export function listInReply(reply: string, key: string): Record<string, unknown>[] {
  // Words around the block may hold formulas, whose braces are no object.
  const fence = reply.search(/```(?:json)?\s*\{/i)
  const from = reply.indexOf('{', Math.max(0, fence))
  const to = reply.lastIndexOf('}', fence < 0 ? undefined : closingFence(reply, from))
  if (from < 0 || to < from) return []
  const json = reply.slice(from, to + 1)
  return recordsOf(((parsed(json) ?? parsed(repaired(json))) as Record<string, unknown> | undefined)?.[key])
}

export const recordsOf = (value: unknown): Record<string, unknown>[] =>
  Array.isArray(value) ? value.map((one) => (typeof one === 'object' && one ? one : {})) : []

/** What JSON makes of a formula whose backslashes were not doubled: `\frac` begins with a form feed. */
const SWALLOWED: Readonly<Record<string, string>> = {
  '\b': '\\b',
  '\f': '\\f',
  '\t': '\\t',
  '\r': '\\r',
  '\n': '\\n',
}
const SWALLOWED_RE = /[\b\f](?=[a-z])|\t(?=imes|ext\{|heta|riangle|frac)|\r(?=ight|ho\b)|\n(?=eq\b)/g

export const textOf = (value: unknown): string =>
  typeof value === 'string' || typeof value === 'number'
    ? String(value)
        .replace(SWALLOWED_RE, (mark) => SWALLOWED[mark]!)
        .trim()
    : ''

/** A number as the model counts; nothing when it is none. */
export function countOf(value: unknown): number | undefined {
  const number = Number(textOf(value))
  return Number.isFinite(number) && number > 0 ? number : undefined
}
