/** Finds where a reply that still arrives can be cut, so that its reading may begin early. */
const SOFT_LIMIT = 48
const SHORTEST = 10

/** The text with blanks for its formulas, up to one that hasn't ended yet; half a formula can't be read. */
const outsideFormulas = (text: string): string =>
  text.replace(/\$\$[\s\S]*?\$\$|\$[^$\n]+\$/g, (formula) => ' '.repeat(formula.length)).replace(/\$[^]*/, '')

/** The length of the first sentence, or 0 while there is none. */
export function sentenceLength(text: string): number {
  // The Latin marks stand in formulas too.
  const ends = [text.search(/[。！？；]/), outsideFormulas(text).search(/[!?;]/)].filter((at) => at >= 0)
  if (ends.length) return Math.min(...ends) + 1
  if (text.length < SOFT_LIMIT) return 0
  const free = outsideFormulas(text.slice(0, SOFT_LIMIT + 1)).length
  const limit = Math.min(SOFT_LIMIT, free)
  const at = Math.max(
    text.lastIndexOf('，', limit),
    text.lastIndexOf(' ', limit),
    text.lastIndexOf(', ', limit),
  )
  return at > SHORTEST && at < free ? at + 1 : 0
}
