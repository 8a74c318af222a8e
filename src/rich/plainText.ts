/** Small routines that turn what models write into one line of plain Chinese text. */

import { decodeHtmlEntities } from '../../common/text/entities'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { isAddress, replaceClosed, withoutLinks } from '../../common/text/markup'
import { withoutSigns } from '../../common/text/signs'

/** A heading or list item, written in HTML or Markdown, as one line of plain text. */
export function markdownToPlain(text: string): string {
  const words = decodeHtmlEntities(
    replaceClosed(escapeLooseSigns(text), '>', /<(br\b)?[^>]*>/gi, (_, isBreak) => (isBreak ? ' ' : '')),
  )
  return withoutSigns(withoutLinks(words, '', isAddress))
    .replace(/\s+/g, ' ')
    .trim()
}
