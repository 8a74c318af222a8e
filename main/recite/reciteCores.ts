import { readJson } from '../../common/replies/json'
import { memberOf, rowsWith } from '../../common/replies/members'
import { isRecord } from '../../common/settings/normalize'

const MAX_WORDS = 60

/**
 * The core words in a reply: one list for each paragraph that was sent, one word for each clause. An empty word
 * holds the place of a clause without one, and stands alone where the reply doesn't tell: an empty list says that
 * nothing is learnt.
 */
export function parseReciteCores(raw: string, paragraphCount: number): string[][] {
  const reply = readJson(raw)
  const rows = rowsWith(reply, 'cores')
  const lists = (isRecord(reply) ? Object.values(reply) : [reply]).filter((one) => Array.isArray(one))
  const paragraphs: unknown[] = rows.length === paragraphCount ? rows : (lists[0] ?? [])
  return Array.from({ length: Math.trunc(paragraphCount) || 0 }, (_, at) => {
    const words = wordsOf(paragraphs[at])
    // With another number of lists nobody knows whose this is.
    return words && (words.length > 0 || paragraphs.length === paragraphCount) ? words : ['']
  })
}

function wordsOf(paragraph: unknown): string[] | undefined {
  const words = isRecord(paragraph) ? memberOf(paragraph, 'cores') : paragraph
  const list: unknown = typeof words === 'string' ? words.split(/[、，,；;]/) : words
  return Array.isArray(list) ? list.slice(0, MAX_WORDS).map(wordOf) : undefined
}

const wordOf = (given: unknown): string => {
  const word = isRecord(given) ? given.word : given
  return typeof word === 'string' ? word.trim() : ''
}
