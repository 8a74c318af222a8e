/** Small routines that turn what models write into one line of plain Chinese text. */

import { decodeHtmlEntities } from '../../common/text/entities'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { replaceClosed, withoutLinks } from '../../common/text/markup'

/** A heading or list item, written in HTML or Markdown, as one line of plain text. */
export function markdownToPlain(text: string): string {
  return withoutLinks(decodeHtmlEntities(replaceClosed(escapeLooseSigns(text), '>', /<[^>]*>/g, '')), '')
    .replace(/\*\*(.+?)\*\*/gs, '$1')
    .replace(/~~(.+?)~~/gs, '$1')
    .replace(/`([^`]+)`/g, '$1')
    .replace(/\s+/g, ' ')
    .trim()
}
