/** The parts of a reply without those that a model wrote once more, the last of them perhaps only in part. */
export function withoutRepeats<Part>(parts: readonly Part[], textOf: (part: Part) => string): Part[] {
  const seen = new Set<string>()
  return parts.filter((part, at) => {
    const text = textOf(part)
    const isRepeat =
      seen.has(text) || (at === parts.length - 1 && [...seen].some((one) => one.startsWith(text)))
    seen.add(text)
    return !isRepeat
  })
}
