import { readJson } from '../../common/replies/json'
import { isRecord } from '../../common/settings/normalize'

const MAX_WORDS = 60

/**
 * The core words in a reply: one list for each paragraph that was sent, one word for each clause. An empty word
 * holds the place of a clause without one.
 */
export function parseReciteCores(raw: string, paragraphCount: number): string[][] {
  const reply = readJson(raw)
  const found = isRecord(reply)
    ? (reply.paragraphs ?? reply.result ?? reply.data ?? reply.cores ?? listsOf(reply))
    : reply
  const list: unknown[] = Array.isArray(found) ? found : isRecord(found) ? Object.values(found) : []
  const count = Math.max(0, Math.trunc(paragraphCount) || 0)
  // A single paragraph needs no list around its own.
  const paragraphs = count === 1 && list.every((word) => typeof word === 'string') ? [list] : list
  return Array.from({ length: count }, (_, i) => wordsOf(paragraphs[i]))
}

/** An object that names the paragraphs by their numbers. */
const listsOf = (reply: Record<string, unknown>) =>
  Object.values(reply).every((value) => Array.isArray(value)) ? reply : []

function wordsOf(paragraph: unknown): string[] {
  const words = isRecord(paragraph)
    ? (paragraph.cores ?? paragraph.words ?? paragraph.tokens ?? paragraph.core)
    : paragraph
  if (typeof words === 'string')
    return words
      .split(/[、，,；;]/)
      .map(wordOf)
      .filter(Boolean)
  return Array.isArray(words) ? words.slice(0, MAX_WORDS).map(wordOf) : []
}

function wordOf(element: unknown): string {
  if (typeof element === 'string') return element.trim()
  return isRecord(element) ? String(element.word ?? '').trim() : ''
}
