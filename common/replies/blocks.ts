/** Finds the fenced blocks of a reply, and the HTML in it wherever it stands. */
import { unescapeJson } from './backslashes'
import { findJson } from './json'
import { withoutRepeats } from './repeats'
import { withoutFence } from './wrapping'

export interface Block {
  /** In small letters; empty without a tag. */
  language: string
  text: string
  isClosed: boolean
}

/**
 * The language may stand apart, but then has its line for itself. Tildes fence at the start of a line only: "真棒~~~".
 */
const FENCE =
  /(?:`{3,}|^[^\S\n]{0,9}~{3,})(?:([a-z][\w-]{0,20})|[^\S\n]{1,3}([a-z][\w-]{0,20})(?=[^\S\n]{0,9}\n))?/gim

/** A fence with letters behind it opens a block, also when the one before never ended. */
export function fencedBlocks(reply: string): Block[] {
  const blocks: Block[] = []
  let open: { language: string; from: number; sign: string } | undefined
  const close = (end: number, isClosed: boolean) => {
    if (open) {
      const text = withLineBreaks(reply.slice(open.from, end).trim())
      blocks.push({ language: open.language, text, isClosed })
    }
    open = undefined
  }
  for (const { 0: fence, 1: near, 2: apart, index } of reply.matchAll(FENCE)) {
    const tag = near ?? apart ?? ''
    const sign = fence.includes('~') ? '~' : '`'
    const isOpen = Boolean(open)
    // A row of the other sign only adorns what is written there.
    if (!tag && open && open.sign !== sign) continue
    close(index, !tag)
    if (tag || !isOpen) open = { language: tag.toLowerCase(), from: index + fence.length, sign }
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

/** A line break that was escaped as in JSON stands between two tags as text. */
const withLineBreaks = (html: string): string =>
  html.replace(/>(?:\s|\\n)+(?=<)/g, (gap) => gap.replaceAll('\\n', '\n'))

/** Models write Markdown into their pages as well. */
export const withBold = (html: string): string =>
  html.replace(/\*\*([^*\n]{1,80})\*\*/g, '<strong>$1</strong>')

interface FoundHtml {
  html: string
  /** The reply ended inside of it. */
  isCut: boolean
}

/** The quote of a JSON text before its first tag. */
const OPENS_TEXT = /(?:^|[:：,[])\s*"(?:\s|\\[nrt])*$/

const textsIn = (value: unknown): string[] =>
  typeof value === 'string'
    ? [value]
    : typeof value === 'object' && value
      ? Object.values(value).flatMap(textsIn)
      : []

/** A reply whose HTML came as texts of JSON, with that HTML as a fenced block of its own; any other as it is. */
export function withoutJson(reply: string): string {
  const start = reply.search(/<[a-z!]/i)
  if (start < 0 || !OPENS_TEXT.test(reply.slice(Math.max(0, start - 40), start))) return reply
  const text = withoutFence(reply)
  const json = findJson(text.startsWith('"') ? `[${text}]` : text)
  const pages = textsIn(json?.value).filter(holdsHtml)
  // A text that breaks off is no value.
  if (!pages.length) return `\`\`\`html\n${unescapeJson(reply.slice(start))}`
  return `\`\`\`html\n${pages.join('\n')}${json?.isCut ? '' : '\n```'}`
}

/** All HTML of a reply, joined: models spread one page over several blocks. Null when there is none. */
export function findHtml(given: string): FoundHtml | null {
  const reply = withoutJson(given)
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
