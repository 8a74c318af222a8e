/** Turns what a page shows into plain text that a model reads easily. */
import { decodeHtmlEntities } from '../../common/text/entities'
import { escapeLooseSigns } from '../../common/text/looseSigns'
import { replaceClosed, replaceElements } from '../../common/text/markup'

export const tidyMaterialText = (text: string | undefined): string =>
  (text ?? '')
    .replace(/\r\n?/g, '\n')
    .replace(/[ \t\u00a0\u3000]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim()

/** An outline says with its indentation what belongs to what. */
export const tidyOutlineText = (text: string | undefined): string =>
  (text ?? '')
    .replace(/\r\n?/g, '\n')
    .replaceAll('\t', '  ')
    .split('\n')
    .filter((line) => line.trim())
    .map((line) => ' '.repeat(line.length - line.trimStart().length) + tidyMaterialText(line))
    .join('\n')

/** The model may have put the whole text into one fence. */
export const unwrapFence = (text: string | undefined): string => {
  const trimmed = (text ?? '').trim()
  const inner = /^```[A-Za-z]*[ \t]*\r?\n([\s\S]*?)(?:\r?\n)?```$/.exec(trimmed)?.[1]
  return (inner ?? trimmed).trim()
}

const SILENT_ELEMENTS = ['script', 'style', 'head', 'svg', 'noscript', 'iframe', 'template']
/** The knowledge list has these words in its style sheet. */
const LIST_LABELS = { exam: '考点', trap: '易错' } as const

const BLOCK_ENDS =
  /<\/(?:p|div|section|article|aside|header|footer|main|nav|ul|ol|dl|dt|dd|table|thead|tbody|tr|blockquote|pre|figure|figcaption|h[1-6])\s*>/gi

/** Ordered lists are numbered through, also where one lies inside another. */
function numberLists(html: string): string {
  let depth = 0
  let item = 0
  return replaceClosed(html, '>', /<(\/?)(ol|li)\b[^>]*>/gi, (_, closing, name = '') => {
    if (name.toLowerCase() === 'ol') {
      depth = Math.max(0, depth + (closing ? -1 : 1))
      if (!closing) item = 0
      return closing ? '\n' : ''
    }
    if (closing) return ''
    return depth ? `\n${++item}. ` : '\n- '
  })
}

/** A generated page as an outline: headings, lists and table rows stay recognisable. */
export function htmlToMarkdown(html: string | undefined): string {
  if (!html?.trim()) return ''
  const visible = SILENT_ELEMENTS.reduce(
    (text, name) => replaceElements(text, name, ''),
    replaceClosed(escapeLooseSigns(html), '-->', /<!--[\s\S]*?-->/g, ''),
  )
  const labelled = visible.replace(
    /<span\b[^<>]{0,80}\bkb-(exam|trap)\b[^<>]{0,80}>/gi,
    (_, kind: string) => `<br>${LIST_LABELS[kind.toLowerCase() as 'exam' | 'trap']}：`,
  )
  const body = /<body\b(?:(?!<body\b)[^>])*>([\s\S]*?)(?:<\/body\s*>|$)/i.exec(labelled)?.[1] ?? labelled
  const outlined = [1, 2, 3, 4, 5, 6].reduce(
    (text, level) =>
      replaceElements(text, `h${level}`, (_, __, inner) => `\n\n${'#'.repeat(level)} ${inner}\n`),
    body.replace(/>[^\S\n]*\n\s*</g, '><'),
  )
  const cells = replaceClosed(numberLists(outlined), '>', /<t[dh]\b[^>]*>/gi, ' | ')
  const lines = replaceClosed(cells, '>', /<br\b[^>]*>/gi, '\n').replace(BLOCK_ENDS, '\n')
  return tidyMaterialText(decodeHtmlEntities(replaceClosed(lines, '>', /<[/!?]?[a-z][^>]*>/gi, '')))
}

interface Truncated {
  text: string
  truncated: boolean
  fullLength: number
  usedLength: number
}

/** The beginning that fits, up to the end of a line when that costs little. */
export function truncateMaterial(text: string, budget: number): Truncated {
  const fullLength = text.length
  if (fullLength <= budget) return { text, truncated: false, fullLength, usedLength: fullLength }
  const head = text.slice(0, budget)
  const lineEnd = head.lastIndexOf('\n')
  const kept = (lineEnd > 0.6 * budget ? head.slice(0, lineEnd) : head).trimEnd()
  return { text: kept, truncated: true, fullLength, usedLength: kept.length }
}
