export type MatchScores = {
  /** How far two headings name the same topic, from 0 to 1. */
  topicMatchScore: (a: string, b: string) => number
  /** How strongly a sentence names a thing, from 0 to 1. */
  mentionScore: (name: string, sentence: string) => number
  /** The share of a sentence's character pairs that a block of text holds. */
  lineCoverageScore: (sentence: string, block: string) => number
}

/**
 * One self-contained function, because its source is also written into the frames of generated pages: it may use
 * nothing from outside its own body.
 */
export function createMatchScores(): MatchScores {
  const SENTENCE_LENGTH = 120

  const normalise = (text: string) => text.replace(/[\s\p{P}\p{S}]+/gu, '').toLowerCase()
  const withoutParticles = (text: string) => text.replace(/[的了地得着]/g, '')

  const pairsOf = (text: string) => {
    const characters = Array.from(text)
    return new Set(characters.slice(1).map((character, i) => characters[i] + character))
  }
  const shared = (a: Set<string>, b: Set<string>) => {
    let count = 0
    for (const pair of a) if (b.has(pair)) count++
    return count
  }
  const similarity = (a: Set<string>, b: Set<string>) =>
    a.size && b.size ? (2 * shared(a, b)) / (a.size + b.size) : 0

  return {
    topicMatchScore(first, second) {
      const [a, b] = [normalise(first), normalise(second)]
      if (!a || !b) return 0
      if (a === b) return 1
      const [short, long] = a.length < b.length ? [a, b] : [b, a]
      const contained = long.includes(short) ? short.length / long.length : 0
      return Math.max(contained, similarity(pairsOf(a), pairsOf(b)))
    },

    mentionScore(thing, spoken) {
      const name = normalise(thing)
      const sentence = normalise(spoken).slice(0, SENTENCE_LENGTH)
      if (!name || !sentence) return 0
      if (sentence.includes(name)) return 1
      const core = withoutParticles(name)
      if (core && withoutParticles(sentence).includes(core)) return 0.95
      if (name.length < 2 || name.length > sentence.length) return 0
      const pairs = pairsOf(name)
      let best = 0
      for (let start = 0; start + name.length <= sentence.length; start++) {
        best = Math.max(best, similarity(pairs, pairsOf(sentence.slice(start, start + name.length))))
      }
      return best
    },

    lineCoverageScore(spoken, block) {
      const pairs = pairsOf(normalise(spoken).slice(0, SENTENCE_LENGTH))
      return pairs.size ? shared(pairs, pairsOf(normalise(block))) / pairs.size : 0
    },
  }
}

export const { topicMatchScore, mentionScore, lineCoverageScore } = createMatchScores()
