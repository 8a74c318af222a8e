/** Which line of a text is its title or names its author. */
import type { LineKind } from '../../common/records/assignment'
import { isWordEntry, WORD_ROW } from '../../common/text/wordEntry'
import type { Span } from './clauses'

const KINDS: readonly unknown[] = ['title', 'author', 'body', 'center', 'blank'] satisfies LineKind[]
const CLAUSE_PUNCT_RE = /[，,。．；;：:！!？?、…]/
const DYNASTY_RE =
  /远古|先秦|西汉|东汉|东晋|西晋|魏晋|南北朝|北宋|南宋|唐|宋|元|明|清|汉|晋|魏|隋|秦|近现代|近代|现代|当代/
const AUTHOR_MARK_RE = /[·・•〔（([【〕）)\]】]/

const visibleCharCount = (line: string): number =>
  Array.from(line.replace(/[\s《》「」『』【】〔〕（）()[\]]/g, '')).length

/** 题目： and the number in a collection say nothing about what the line is. */
const TITLE_LABEL_RE = /^(?:题目|标题|课题)\s?[:：]\s*/
const NUMBER_RE = /^(?:\d{1,2}\s?[.．、]\s*|[①-⑳]\s*)(?!\d)/
/** 作者：朱熹, 宋代：朱熹 */
const AUTHOR_LABEL_RE = new RegExp(`^(?:作者|(?:${DYNASTY_RE.source})代?)\\s?[:：]`)

type Written = { line: string; at: number; length: number }

export function reciteLineKinds(text: string): LineKind[] {
  const lines = text.split(/\r\n?|\n/).map((line) => line.trim())
  const kinds = lines.map((line): LineKind => (line ? 'body' : 'blank'))
  const written = lines.flatMap((given, at): Written[] => {
    const line = given.replace(NUMBER_RE, '')
    return given ? [{ line, at, length: visibleCharCount(line) }] : []
  })
  const [title, author, ...rest] = written
  if (!title || !author || !isTitle(title) || isEntry(title, author)) return kinds
  // A title stands above verses or sentences.
  const isText = ({ length, line }: Written) =>
    length <= 24 || CLAUSE_PUNCT_RE.test(line) || /\.\s/.test(line)
  if (![author, ...rest].some(isText)) return kinds
  kinds[title.at] = 'title'
  if (isAuthor(author) && !isEntry(author, rest[0])) kinds[author.at] = 'author'
  // Below 古诗二首 or a first poem another one may begin, which only its author tells from a verse. A bare name is one
  // where the first poem has one too.
  const areMany = /[诗词]\S{0,2}首$/.test(title.line) && !!rest[0] && rest[0].length <= 3
  const isName = (line: Written) =>
    isAuthor(line) && (DYNASTY_MARK_RE.test(line.line) || (areMany && line.length <= 3))
  written.forEach((line, i) => {
    const [next, below] = written.slice(i + 1, i + 3)
    // 忙趁东风放纸鸢 stands above 咏柳, a title with its own author.
    if (i < 1 || !next || !below || !isTitle(line) || !isName(next) || isName(below)) return
    kinds[line.at] = 'title'
    kinds[next.at] = 'author'
  })
  return kinds
}

/** [清]高鼎, 清·高鼎, 清 高鼎 */
const DYNASTY_MARK_RE = new RegExp(`^[〔［（([]?\\s?(?:${DYNASTY_RE.source})代?\\s?[〕］）)\\]·・\\s]`)

/** Words in capitals, as in Twinkle, Twinkle, Little Star. */
const ENGLISH_TITLE_RE =
  /^[A-Z][A-Za-z'’]*(?:,? (?:[A-Z][A-Za-z'’]*|of|the|and|in|on|to|a|an|for|with|\d+)){1,7}$/

const isTitle = ({ line, length }: Written): boolean =>
  TITLE_LABEL_RE.test(line) ||
  ENGLISH_TITLE_RE.test(line) ||
  (length <= 18 && !CLAUSE_PUNCT_RE.test(line) && (length <= 14 || /^[《【〔（([「『]/.test(line)))

const isAuthor = ({ line, length }: Written): boolean =>
  AUTHOR_LABEL_RE.test(line) ||
  (length <= 16 &&
    !CLAUSE_PUNCT_RE.test(line) &&
    (length <= 4 || DYNASTY_RE.test(line) || AUTHOR_MARK_RE.test(line)))

/** 一七得七, and English words; a title begins with a capital. */
const PLAIN_ROW = /^(?:[一二三四五六七八九十得\s]+|[a-z][a-z'\s-]*)$/
/** Words, also with their meanings, sums and formulas: the lines of a list, which has them all through. */
const ENTRIES = [
  isWordEntry,
  (line: string) => /[=＝]/.test(line) || WORD_ROW.test(line) || PLAIN_ROW.test(line),
]
const isEntry = ({ line }: Written, next: Written | undefined): boolean =>
  ENTRIES.some((matches) => matches(line) && (!next || matches(next.line)))

/** The stored kinds hold where they fit the text. */
export function lineKindsWithOverride(text: string, stored?: readonly unknown[]): LineKind[] {
  const kinds = reciteLineKinds(text)
  if (stored?.length !== kinds.length) return kinds
  return kinds.map((kind, at) => (KINDS.includes(stored[at]) ? (stored[at] as LineKind) : kind))
}

export interface ReciteLine extends Span {
  i: number
  kind: LineKind
}

export function reciteLines(text: string, stored?: readonly unknown[]): ReciteLine[] {
  const kinds = lineKindsWithOverride(text, stored)
  let s = 0
  return text.split('\n').map((line, i) => {
    const span = { i, s, e: s + line.length, kind: kinds[i] ?? 'body' }
    s = span.e + 1
    return span
  })
}

/** What is to be known by heart; who has read the title and the author only hasn't begun. */
export function bodyOf(text: string, stored?: readonly unknown[]): string {
  const body = reciteLines(text, stored)
    .filter(({ kind }) => kind !== 'title' && kind !== 'author')
    .map(({ s, e }) => text.slice(s, e))
    .join('\n')
  return visibleCharCount(body) * 2 > visibleCharCount(text) ? body : text
}
