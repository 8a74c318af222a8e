import { decodeHtmlEntities } from '../text/entities'
import { replaceClosed, upToLastEnd } from '../text/markup'
import { POWER, raised } from '../text/raised'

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
  const found = [...upToLastEnd(html, 'h2').matchAll(/<h2(?!\w)((?:(?!<h2)[^>])*)>([\s\S]*?)<\/h2>/gi)]
  return found.map((match, i) => ({
    start: match.index,
    element: match[0],
    attributes: match[1] ?? '',
    text: stripTags(match[2] ?? ''),
    rawBody: html.slice(match.index + match[0].length, found[i + 1]?.index),
  }))
}

/** A heading up to its first word, also behind a picture: 📖 第 1 页 */
export const HEADING_START = String.raw`<h[1-6]\b[^<>]*>(?:[^\p{L}<>]|<[^<>]*>){0,9}`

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
  // Last: what was written as a sign is none of the markup.
  return collapse(decodeHtmlEntities(removeTags(html)))
}

const BLOCK_END =
  /<(?:\/(?:p|div|li|ul|ol|dl|dt|dd|h[1-6]|tr|t[dh]|table|section|article|blockquote|pre)|br|hr)\b[^<>]*>/gi

/** The same with a blank wherever a block or line ends, and with raised numbers. Only for bodies: headings are keys of stored records. */
export function stripBlocks(html: string): string {
  return stripTags(html.replace(BLOCK_END, ' ').replace(POWER, (_, above: string) => raised(above)))
}

/** As a browser reads it, a tag begins with a letter or a sign: the 3 of "x<3" belongs to the pupil's answer. */
function removeTags(html: string): string {
  return replaceClosed(html, '>', /<[a-z/!?][^>]*>/gi, '')
}

export function collapse(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}

/** What stands around questions, and may begin in one and end in another. */
export const FRAME_TAGS = /<\/?(?:div|section|article|main)\b[^<>]*>/gi

/** The frames in a piece of a page that begin or end outside of it. */
export function looseTags(html: string): string {
  const tags = html.match(FRAME_TAGS) ?? []
  const isEnd = (tag: string) => tag.startsWith('</')
  const ends = tags.filter(isEnd)
  const begins = tags.filter((tag) => !isEnd(tag))
  return (ends.length > begins.length ? ends.slice(begins.length) : begins.slice(ends.length)).join('')
}
