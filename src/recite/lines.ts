/** Which line of a text is its title or names its author. */
import type { LineKind } from '../../common/records/assignment'
import type { Span } from './clauses'

const KINDS: readonly unknown[] = ['title', 'author', 'body', 'center', 'blank'] satisfies LineKind[]
const CLAUSE_PUNCT_RE = /[，,。．；;：:！!？?、…]/
const DYNASTY_RE =
  /远古|先秦|西汉|东汉|东晋|西晋|魏晋|南北朝|北宋|南宋|唐|宋|元|明|清|汉|晋|魏|隋|秦|近现代|近代|现代|当代/
const AUTHOR_MARK_RE = /[·・•〔（([【〕）)\]】]/

const visibleCharCount = (line: string): number =>
  Array.from(line.replace(/[\s《》「」『』【】〔〕（）()[\]]/g, '')).length

export function reciteLineKinds(text: string): LineKind[] {
  const lines = text.split(/\r\n?|\n/).map((line) => line.trim())
  const kinds = lines.map((line): LineKind => (line ? 'body' : 'blank'))
  const written = lines.flatMap((line, at) => (line ? [{ line, at, length: visibleCharCount(line) }] : []))
  const [title, author, ...rest] = written
  if (!title || !author || !isTitle(title)) return kinds
  if (![author, ...rest].some(({ length }) => length <= 24)) return kinds
  kinds[title.at] = 'title'
  if (isAuthor(author)) kinds[author.at] = 'author'
  return kinds
}

type Written = { line: string; length: number }

const isTitle = ({ line, length }: Written): boolean =>
  length <= 18 && !CLAUSE_PUNCT_RE.test(line) && (length <= 14 || /^[《【〔（([「『]/.test(line))

const isAuthor = ({ line, length }: Written): boolean =>
  length <= 16 &&
  !CLAUSE_PUNCT_RE.test(line) &&
  (length <= 4 || DYNASTY_RE.test(line) || AUTHOR_MARK_RE.test(line))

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
