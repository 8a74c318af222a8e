/** What the pupil marked or pressed stands in the box for the next question, also when he speaks it. */

/**
 * What he says with what he was `handed` in front of it, and what is `left` in the box then. Whatever he has written or
 * changed himself is a draft, which he sends when it is ready.
 */
export function withHanded(
  draft: string,
  handed: readonly string[],
  said: string,
): { text: string; left: string } {
  const lines = [said]
  let left = draft
  for (const text of handed.toReversed()) {
    const at = `\n${left}`.lastIndexOf(`\n${text}`)
    if (at < 0) continue
    lines.unshift(text)
    left = `${left.slice(0, at)}${left.slice(at + text.length).trimStart()}`.trim()
  }
  return { text: lines.join('\n'), left }
}
