/** What the pupil marked or pressed stands in the box for the next question, also when he speaks it. */

/**
 * What he says with what he was `handed` in front of it, and what is `left` in the box then. Whatever he has written
 * himself is a draft, which he sends when it is ready; a marked text that he has only made shorter is none.
 */
export function withHanded(
  draft: string,
  handed: readonly string[],
  said: string,
): { text: string; left: string } {
  const marked: string[] = []
  const shortened: string[] = []
  let left = draft
  for (const text of handed.toReversed()) {
    const at = `\n${left}`.lastIndexOf(`\n${text}`)
    if (at < 0) {
      shortened.push(text)
      continue
    }
    marked.unshift(text)
    left = `${left.slice(0, at)}${left.slice(at + text.length).trimStart()}`.trim()
  }
  const lines = left.split('\n')
  const isRest = (line: string) => !!line.trim() && shortened.some((text) => text.includes(line.trim()))
  return {
    text: [...lines.filter(isRest), ...marked, said].join('\n'),
    left: lines.filter((line) => !isRest(line)).join('\n'),
  }
}
