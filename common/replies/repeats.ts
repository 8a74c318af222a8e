const bare = (text: string) => text.replace(/[\s\p{P}]/gu, '')

/** The parts of a reply, each once: a model may write a block or ask a question again, with other marks around it. */
export function withoutRepeats<Part>(parts: readonly Part[], textOf: (part: Part) => string): Part[] {
  const seen = new Set<string>()
  return parts.filter((part) => seen.size < seen.add(bare(textOf(part))).size)
}
