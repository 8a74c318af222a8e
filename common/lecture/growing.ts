/** A report that is still being written, or whose writing broke off. */

/**
 * What may be shown now: the text up to its last complete tag or the words after it. Open elements may stay open, since
 * the next version replaces the whole text.
 */
export function lecturePublishable(html: string | null | undefined): string {
  const text = html ?? ''
  const end = text.lastIndexOf('>')
  const open = text.lastIndexOf('<')
  if (end < 0) return ''
  return open > end ? text.slice(0, open) : text
}

/** A section counts once the next heading has begun. */
export function countCompleteSections(html: string | null | undefined): number {
  return Math.max(0, ((html ?? '').match(/<h2[\s>]/gi)?.length ?? 0) - 1)
}

/**
 * A page without the half-written tag or heading in which its reply broke off: either would swallow the first
 * question of the page that is joined to it.
 */
export function dropBrokenEnd(html: string): string {
  const open = html.lastIndexOf('<')
  const isHalfTag = open > html.lastIndexOf('>') && /^<(?:[/!a-z]|$)/i.test(html.slice(open))
  const text = isHalfTag ? html.slice(0, open) : html
  const heading = [...text.matchAll(/<h2(?!\w)/gi)].at(-1)?.index ?? text.length
  return /<\/h2>/i.test(text.slice(heading)) ? text : text.slice(0, heading)
}
