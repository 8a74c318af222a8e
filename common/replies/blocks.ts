/** Finds the fenced blocks of a reply, and the HTML in it wherever it stands. */
import { withoutRepeats } from './repeats'

export interface Block {
  /** In small letters; empty without a tag. */
  language: string
  text: string
  isClosed: boolean
}

const FENCE = /`{3,}([a-z][\w-]{0,20})?/gi

/** A fence with letters behind it opens a block, also when the one before never ended. */
export function fencedBlocks(reply: string): Block[] {
  const blocks: Block[] = []
  let open: { language: string; from: number } | undefined
  const close = (end: number, isClosed: boolean) => {
    if (open) blocks.push({ language: open.language, text: reply.slice(open.from, end).trim(), isClosed })
    open = undefined
  }
  for (const { 0: fence, 1: tag = '', index } of reply.matchAll(FENCE)) {
    const isEnd = !tag && open
    close(index, !tag)
    if (!isEnd) open = { language: tag.toLowerCase(), from: index + fence.length }
  }
  close(reply.length, false)
  const [before, last] = blocks.slice(-2)
  // The next one has only just begun.
  if (last?.language && !last.text && !last.isClosed) before!.isClosed = false
  return withoutRepeats(
    blocks.filter(({ text }) => text),
    ({ text }) => text,
  )
}

const PAGE = /<(?:html|!doctype|body|head|h[1-6]|table|div|section|article|p|ul|ol|li)\b/i
export const holdsHtml = (text: string): boolean => PAGE.test(text)
const TAG_END = /^[^]*>/

/** Models write Markdown into their pages as well. */
const withBold = (html: string): string => html.replace(/\*\*([^*\n]{1,80})\*\*/g, '<strong>$1</strong>')

/** {"html": "<h2 class=\"a\">…: its signs are escaped, and nobody has asked for that. */
const IN_JSON = /^[^<]*"</

interface FoundHtml {
  html: string
  /** The reply ended inside of it. */
  isCut: boolean
}

/** All HTML of a reply, joined: models spread one page over several blocks. Null when there is none. */
export function findHtml(reply: string): FoundHtml | null {
  if (IN_JSON.test(reply)) return null
  const blocks = fencedBlocks(reply).filter(
    ({ language, text }) => (language === 'html' || language === '' || language === 'xml') && PAGE.test(text),
  )
  if (blocks.length > 0) {
    return { html: withBold(blocks.map(({ text }) => text).join('\n')), isCut: !blocks.at(-1)!.isClosed }
  }
  // Without a fence, words stand before and behind it.
  const start = reply.search(PAGE)
  const html = start < 0 ? undefined : TAG_END.exec(reply.slice(start))?.[0]
  return html ? { html: withBold(html), isCut: false } : null
}
