import { readJson } from '../../common/replies/json'
import { memberOf, rowsWith } from '../../common/replies/members'
import { isRecord } from '../../common/settings/normalize'

const MAX_WORDS = 60

/**
 * The core words in a reply: one list for each paragraph that was sent, one word for each clause. An empty word
 * holds the place of a clause without one.
 */
export function parseReciteCores(raw: string, paragraphCount: number): string[][] {
  const reply = readJson(raw)
  const count = Math.max(0, Math.trunc(paragraphCount) || 0)
  const rows = rowsWith(reply, 'cores')
  const list = rows.length === count ? rows : listIn(reply)
  // A single paragraph needs no list around its own.
  const paragraphs = count === 1 && list.every((word) => typeof word === 'string') ? [list] : list
  return Array.from({ length: count }, (_, i) => wordsOf(paragraphs[i]))
}

/** The paragraphs as lists or texts of their own, also by their numbers and inside of other objects. */
function listIn(value: unknown): unknown[] {
  if (typeof value !== 'object' || !value) return []
  const held = Object.values(value).filter((one) => typeof one === 'object' && one)
  return isRecord(value) && held.length === 1 ? listIn(held[0]) : Object.values(value)
}

function wordsOf(paragraph: unknown): string[] {
  const words = isRecord(paragraph) ? memberOf(paragraph, 'cores') : paragraph
  if (typeof words === 'string')
    return words
      .split(/[、，,；;]/)
      .map(wordOf)
      .filter((word) => word && !/["{}]/.test(word))
  return Array.isArray(words) ? words.slice(0, MAX_WORDS).map(wordOf) : []
}

function wordOf(element: unknown): string {
  if (typeof element === 'string') return element.trim()
  return isRecord(element) ? String(element.word ?? '').trim() : ''
}
