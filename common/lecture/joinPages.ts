import { findHeadings } from './html'
import { isQuestionHead, lectureLabel } from './report'

/**
 * Joins the pages of a report. Papers number each of their parts anew, and a question is known by its heading
 * everywhere: the second 第 1 题 becomes "第 1 题（第 2 个）", or it would vanish from the wrong-item book. A page that
 * calls itself 第 1 页 was the only one that the model saw, and gets the place of its photo; an empty text holds one.
 */
export const joinPages = (pages: readonly string[]): string => namedPages(pages).filter(Boolean).join('\n')

/** The pages as they are joined. */
export function namedPages(pages: readonly string[]): string[] {
  const seen = new Map<string, number>()
  return pages.map((page, at) => withOwnHeadings(withPlace(page, at + 1), seen))
}

const withPlace = (html: string, place: number): string =>
  html.replace(
    /(<h[1-6]\b[^<>]*>(?:\s|<[^<>]*>){0,4}第\s?)(?:\d{1,2}|[一二三四五六七八九十]{1,3})(?=\s?页)/gi,
    `$1${place}`,
  )

function withOwnHeadings(html: string, seen: Map<string, number>): string {
  let result = ''
  let copied = 0
  let last = ''
  let count = 0
  for (const { start, element, attributes, text } of findHeadings(html)) {
    if (!text || !isQuestionHead(attributes, text)) continue
    // Right after itself on one page a heading is a slip of the model, and stays one.
    if (text !== last) {
      const label = lectureLabel(text, 0)
      count = (seen.get(label) ?? 0) + 1
      seen.set(label, count)
      last = text
    }
    if (count === 1) continue
    result += html.slice(copied, start) + numbered(element, text, `（第 ${count} 个）`)
    copied = start + element.length
  }
  return result + html.slice(copied)
}

/** The mark must show in the short label as well: behind the number, or in front where the label is cut off. */
function numbered(element: string, text: string, mark: string): string {
  const open = element.indexOf('>') + 1
  const close = element.length - '</h2>'.length
  const isCut = lectureLabel(text, 0).endsWith('…')
  const at = isCut ? open : open + endOfNumber(element.slice(open, close))
  return element.slice(0, at) + mark + element.slice(at)
}

/** Where the first colon with words before it stands outside of tags, or the end. */
function endOfNumber(content: string): number {
  let hasWords = false
  for (const { 0: piece, index } of content.matchAll(/<[a-z/!?][^<>]*>|[\s\S]/gi)) {
    if (/^[：:]$/.test(piece) && hasWords) return index
    if (piece.length === 1 && piece.trim()) hasWords = true
  }
  return content.length
}
