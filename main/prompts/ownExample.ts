import { stripTags } from '../../common/lecture/html'

/** A single point may be worded alike by chance. */
const SHORTEST = 14

const lettersOf = (text: string): string => stripTags(text).replace(/[^\p{L}\p{N}]+/gu, '')

/**
 * Whether a text stands in the prompt that asked for it: a weak model that finds nothing to tell repeats the example, which
 * is no result.
 */
export function standsInPrompt(text: string, prompt: string): boolean {
  const letters = lettersOf(text)
  return letters.length >= SHORTEST && lettersOf(prompt).includes(letters)
}
