/** Finds where a reply that still arrives can be cut, so that its reading may begin early. */
const SOFT_LIMIT = 48
const SHORTEST = 10

/** Where a formula begins that hasn't ended yet; half a formula can't be read. */
function openFormula(text: string): number {
  const rest = text.replace(/\$\$[\s\S]*?\$\$|\$[^$\n]+\$/g, (formula) => ' '.repeat(formula.length))
  return rest.indexOf('$')
}

/** The length of the first sentence, or 0 while there is none. */
export function sentenceLength(text: string): number {
  for (const { 0: mark, index } of text.matchAll(/[。！？!?；;]/g)) {
    // These marks stand in formulas too.
    if (!'!?;'.includes(mark) || openFormula(text.slice(0, index)) < 0) return index + 1
  }
  if (text.length < SOFT_LIMIT) return 0
  const formula = openFormula(text.slice(0, SOFT_LIMIT + 1))
  const limit = formula < 0 ? SOFT_LIMIT : formula
  const at = Math.max(
    text.lastIndexOf('，', limit),
    text.lastIndexOf(' ', limit),
    text.lastIndexOf(', ', limit),
  )
  return at > SHORTEST && (formula < 0 || at < formula) ? at + 1 : 0
}
