/** The parts of a reply without those that a model wrote once more. */
export function withoutRepeats<Part>(parts: readonly Part[], textOf: (part: Part) => string): Part[] {
  const seen = new Set<string>()
  return parts.filter((part) => seen.size < seen.add(textOf(part)).size)
}
