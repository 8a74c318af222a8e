/**
 * Compares short texts by the pairs of neighbouring characters they share, which needs no word
 * boundaries. Texts are first stripped of blanks, punctuation and symbols and put in lower case;
 * exact or contained matches are tried before or beside the pairs.
 */
const SENTENCE_LENGTH = 120

const normalise = (text: string) => text.replace(/[\s\p{P}\p{S}]+/gu, '').toLowerCase()
const withoutParticles = (text: string) => text.replace(/[的了地得着]/g, '')

/**
 * Splits by code point, so a character outside the basic plane stays whole. A single character
 * gives an empty set, and a repeated pair counts once.
 */
function pairsOf(text: string) {
  const characters = Array.from(text)
  return new Set(characters.slice(1).map((character, i) => characters[i] + character))
}
function shared(a: Set<string>, b: Set<string>) {
  let count = 0
  for (const pair of a) if (b.has(pair)) count++
  return count
}
/**
 * An empty set scores 0 here, which also avoids dividing zero by zero.
 */
const similarity = (a: Set<string>, b: Set<string>) =>
  a.size && b.size ? (2 * shared(a, b)) / (a.size + b.size) : 0

/** How far two headings name the same topic, from 0 to 1. */
export function topicMatchScore(first: string, second: string): number {
  const [a, b] = [normalise(first), normalise(second)]
  if (!a || !b) return 0
  if (a === b) return 1
  const [short, long] = a.length < b.length ? [a, b] : [b, a]
  const contained = long.includes(short) ? short.length / long.length : 0
  return Math.max(contained, similarity(pairsOf(a), pairsOf(b)))
}

/** How strongly a sentence names a thing, from 0 to 1. */
export function mentionScore(thing: string, spoken: string): number {
  const name = normalise(thing)
  const sentence = normalise(spoken).slice(0, SENTENCE_LENGTH)
  if (!name || !sentence) return 0
  if (sentence.includes(name)) return 1
  const core = withoutParticles(name)
  if (core && withoutParticles(sentence).includes(core)) return 0.95
  if (name.length < 2 || name.length > sentence.length) return 0
  const pairs = pairsOf(name)
  let best = 0
  // Slides a window as long as the name over the sentence, so that the words around it don't
  // dilute the score: 平行线性质 against 平行线判定 shares two of four pairs, 4 / 8 = 0.5.
  for (let start = 0; start + name.length <= sentence.length; start++) {
    best = Math.max(best, similarity(pairs, pairsOf(sentence.slice(start, start + name.length))))
  }
  return best
}

/** The share of a sentence's character pairs that a block of text holds. */
export function lineCoverageScore(spoken: string, block: string): number {
  const pairs = pairsOf(normalise(spoken).slice(0, SENTENCE_LENGTH))
  return pairs.size ? shared(pairs, pairsOf(normalise(block))) / pairs.size : 0
}
