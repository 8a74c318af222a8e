/** What all readers of a lecture report share. Positions and white space are part of the stored format. */

interface Heading {
  start: number
  /** The whole element, from `<h2` to `</h2>`. */
  element: string
  attributes: string
  text: string
  /** Everything up to the next heading of any kind. */
  rawBody: string
}

export function findHeadings(html: string): Heading[] {
  const found = [...upToLastEnd(html, 'h2').matchAll(/<h2(?!\w)([^>]*)>([\s\S]*?)<\/h2>/gi)]
  return found.map((match, i) => ({
    start: match.index,
    element: match[0],
    attributes: match[1] ?? '',
    text: stripTags(match[2] ?? ''),
    rawBody: html.slice(match.index + match[0].length, found[i + 1]?.index),
  }))
}

/**
 * The text up to the last end tag of that name, beyond which no such element is complete. A model that repeats a
 * start tag without end would otherwise make every one of them search the whole rest.
 */
export function upToLastEnd(html: string, tag: string): string {
  return new RegExp(`^[\\s\\S]*</${tag}>`, 'i').exec(html)?.[0] ?? ''
}

/** Matches the first place where the attribute has a value. */
export const attributeRe = (name: string): RegExp =>
  new RegExp(`${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)'|([^\\s>]*))`, 'i')

/** The trimmed value, or null when the attribute is absent or has no value. */
export function pickAttr(attributes: string, name: string): string | null {
  const match = attributeRe(name).exec(attributes)
  return match && (match[1] ?? match[2] ?? match[3] ?? '').trim()
}

/** Tags leave nothing behind, so paragraphs without white space between them run together. */
export function stripTags(html: string): string {
  return collapse(removeTags(html))
}

/** As a browser reads it, a tag begins with a letter or a sign: the 3 of "x<3" belongs to the pupil's answer. */
export function removeTags(html: string): string {
  return html.replace(/<[a-z/!?][^>]*>/gi, '')
}

export function collapse(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
