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
  const rows = rowsWith(reply, 'cores')
  const lists = (isRecord(reply) ? Object.values(reply) : [reply]).filter((one) => Array.isArray(one))
  const paragraphs: unknown[] = rows.length === paragraphCount ? rows : (lists[0] ?? [])
  return Array.from({ length: Math.trunc(paragraphCount) || 0 }, (_, at) => wordsOf(paragraphs[at]))
}

function wordsOf(paragraph: unknown): string[] {
  const words = isRecord(paragraph) ? memberOf(paragraph, 'cores') : paragraph
  if (typeof words === 'string') return wordsOf(words.split(/[、，,；;]/).filter(Boolean))
  return Array.isArray(words) ? words.slice(0, MAX_WORDS).map(wordOf) : []
}

const wordOf = (given: unknown): string => {
  const word = isRecord(given) ? given.word : given
  return typeof word === 'string' ? word.trim() : ''
}
