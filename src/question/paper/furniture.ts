/** Takes out what a paper prints around its questions: running heads, page numbers, seal lines, score boxes, appeals. */
import { SUBJECT_NAMES } from '../../../common/assignment/subjects'
import { isAboutPaper, lettersOf, namesPaper } from './furnitureWords'
import { REMARK } from './ending'
import { CONTENT, GIVEN, PAGE } from './numbers'
import { PART, ROOM, withFilledBrackets, WRITTEN } from './written'

/** A line, or all rows of a table. */
interface Piece {
  text: string
  isNumbered: boolean
  /** Whether a page ends here, also where one photo shows two. */
  isTurn: boolean
  isGone: boolean
}

/** Of a question, an option or a part; the answer to a choice may stand before its number. */
const NUMBERED =
  /^[\s#*>]*(?:(?:[(（][^()（）\d]{0,9}[)）]\s*)?\d{1,3}\s*[.．、]|[(（]\s*\d{1,3}\s*[)）]|[①-⒇]|[一二三四五六七八九十]{1,3}\s*[、.．]|[(（][一二三四五六七八九十]|[A-GＡ-Ｇ]\s*[.．、:：)）]|(?:Part|Section|Passage|Text)\b)/i
const FIRST = /^[\s#*>]*(?:[(（]?\s*1\s*[.．、)）]|[①⑴])/
/** What stands above it may be its heading: ‹达标检测›. */
const BEGINS = /^[\s#*]*(?:1\s*[.．、]|一\s*[、.．]|[(（]一)/
const PART_NUMBER = /^[\s#*]*[一二三四五六七八九十]{1,3}\s*[、.．]/

/** Of a figure, or on what can't be read; numbers in a table; what somebody says in a story. */
const OWN = /^\s*(?:〔\D|\|[^]*\d)|[，。！？…!?]["”]/
/** Of a figure. */
const NOTE = /^\s*〔\D/

/** A sentence. */
const ENDED = /[。？?]|[a-z]\./
const TABLE = /^\s*\|/

function piecesOf(printed: string): Piece[] {
  const pieces: string[][] = []
  let isBelow = false
  for (const line of printed.split('\n')) {
    const isRow = TABLE.test(line)
    if (isRow && isBelow) pieces.at(-1)!.push(line)
    else pieces.push([line])
    isBelow = isRow
  }
  return pieces.map((lines) => {
    const text = lines.join('\n')
    return { text, isNumbered: NUMBERED.test(text), isTurn: PAGE.test(text), isGone: false }
  })
}

const ANNOUNCED = /(?:注意|须知|提醒|提示|说明|要求)[^，。！]{0,9}$/

/** The rules for an exam are numbered too, but stand above questions whose numbers begin anew. */
function rulesIn(shown: readonly Piece[]): Piece[] {
  const first = shown.findIndex(({ isNumbered }) => isNumbered)
  if (first < 1 || !ANNOUNCED.test(shown[first - 1]!.text) || !FIRST.test(shown[first]!.text)) return []
  const end = shown.findIndex(({ text }, at) => at > first && (FIRST.test(text) || PART.test(text)))
  const rules = shown.slice(first, Math.max(first, end))
  if (rules.some(({ text }) => ROOM.test(text) || /[？?]/.test(text))) return []
  const own = rules.filter(({ text }) => namesPaper(text))
  return own.length * 2 >= rules.length || /^[\s#*]*一/.test(shown[end]!.text) ? rules : []
}

/** So many pieces at the end of a page or a part may belong to no question, and where a page begins. */
const DEPTH = 3

/** Begins the name of a place where no question stands before the piece. */
const ABOVE = 'above'

/** The pieces there but headings, each with the question or part behind which it stands or that follows it. */
function edgesOf(pieces: readonly Piece[]): Map<Piece, string> {
  const edges = new Map<Piece, string>()
  let stretch: Piece[] = []
  let isTop = true
  const end = (next = '') => {
    const first = stretch.find(({ isNumbered }) => isNumbered)?.text ?? `${ABOVE}${next}`
    const id = lettersOf(first.replace(/^[\s\d一二三四五六七八九十]+/, '')).slice(0, 12)
    for (const [at, piece] of stretch.entries()) {
      const isHeading =
        /\p{L}/u.test(piece.text) && !CONTENT.test(piece.text) && BEGINS.test(stretch[at + 1]?.text ?? next)
      if (!isHeading && ((isTop && at < DEPTH) || at >= stretch.length - DEPTH)) edges.set(piece, id)
    }
    stretch = []
  }
  for (const piece of pieces) {
    const isPart = PART_NUMBER.test(piece.text)
    if (piece.isTurn || isPart) {
      end(piece.text)
      isTop = piece.isTurn
    }
    if (!piece.isTurn && !piece.isGone && nameOf(piece.text)) stretch.push(piece)
  }
  end()
  return edges
}

/** Shorter ones may be alike by chance. */
const LEAST = 3

/** ‹第 3 页（共 6 页）› */
const PAGE_OF_ALL = /第\s*\d+\s*页[^\p{L}\d]*共\s*\d+\s*页|共\s*\d+\s*页[^\p{L}\d]*第\s*\d+\s*页/u
/** ‹- 57 -›, ‹57　明天出版社› and ‹第三课·57·› */
const PAGE_NUMBER = new RegExp(
  [
    String.raw`^[^\p{L}\p{N}]*(?:(?:P\.?|Page|第)\s*)?\d{1,3}(?:\s*/\s*\d{1,3})?(?:\s*页)?[^\p{L}\p{N}]*$`,
    String.raw`^\P{L}*\d{1,3}(?:\s{2}|\u3000|\s*[|｜·•◆])\D+$`,
    String.raw`^\D*(?:(?:\p{Script=Han}\P{L}*){3}|${SUBJECT_NAMES.join('|')})[\s|｜·•◆]+\d{1,3}[^\p{L}\d]*$`,
  ].join('|'),
  'iu',
)
/** ‹——试题到此结束——› and ‹→→ 后面还有题目哦› */
const DECORATED = /^\s*(?:[→▶►➤✂]|([-—–～~·•*★☆◆◇=…])[^]*[\p{L}\d][^]*\1\s*$)/u

const ADDRESS = /www\.|https?:/i

/** ‹…密…封…线…› */
const SIGNS = '…·.※◎◇◆*＊—－~～︙┄─-'
const BETWEEN = new RegExp(`[\\s○${SIGNS}]{2,}`)
const SIGNED = new RegExp(`[${SIGNS}]{2}|︙`)
const isSpread = (text: string): boolean => {
  const parts = text.split(BETWEEN).filter(Boolean)
  return parts.length > 2 && SIGNED.test(text) && parts.every((part) => /^\p{Script=Han}{1,2}$/u.test(part))
}

/** ‹57› beside a line that is a number too belongs to the question, and so does ‹梨 8› below ‹苹果 12›. */
const isLike = (text: string, other = ''): boolean => /\d/.test(text) && formOf(text) === formOf(other)
const formOf = (text: string): string =>
  text
    .replaceAll(WRITTEN, '')
    .replace(/\d+/g, '#')
    .replace(/\p{L}+/gu, 'x')
    .replace(/\s+/g, ' ')
    .trim()

/** Letters, or the signs of ‹☆☆☆›. */
const nameOf = (text: string): string => lettersOf(text) || text.replace(/[\s_\uE000]/g, '')

/** What stands at the end of several pages or parts, or begins several pages, and is no sentence. */
function repeatedIn(edges: ReadonlyMap<Piece, string>): Set<string> {
  const places = new Map<string, Set<string>>()
  const outside = new Set<string>()
  for (const [{ text }, place] of edges) {
    const name = nameOf(text)
    if (/\d/.test(name) || ENDED.test(text) || REMARK.test(text)) continue
    places.set(name, (places.get(name) ?? new Set()).add(place))
    // What asks for an answer may be alike below two questions, but above the first one it is none of theirs.
    const isAsking = !TABLE.test(text) && ROOM.test(withFilledBrackets(text))
    if (place.startsWith(ABOVE) || (name.length > LEAST && !isAsking)) outside.add(name)
  }
  return new Set([...outside].filter((name) => places.get(name)!.size > 1))
}

/** Nothing but texts has such lines, or what a model wrote in a loop. */
const LONG = 400

/** Between the title of a paper and its first question. */
function belowTitle(pieces: readonly Piece[], title: Piece): Piece[] {
  const below = pieces.slice(pieces.indexOf(title) + 1)
  const end = below.findIndex(({ isNumbered, isTurn, isGone }) => isTurn || (isNumbered && !isGone))
  return below.slice(0, Math.max(0, end)).filter(({ text }) => !NOTE.test(text))
}

/**
 * The text with blanks in their place, so that all positions hold. Where a page or a part ends, it also tells them from
 * questions what stands there.
 */
export function withoutFurniture(printed: string): string {
  const pieces = piecesOf(printed)
  const shown = pieces.filter(({ isTurn, text }) => !isTurn && nameOf(text))
  const free = shown.filter(({ isNumbered, text }) => !isNumbered && text.length < LONG && !OWN.test(text))
  for (const rule of rulesIn(shown)) rule.isGone = true
  for (const piece of free) {
    piece.isTurn = PAGE_OF_ALL.test(piece.text) && !ENDED.test(piece.text)
    piece.isGone = piece.isTurn || isSpread(piece.text) || isAboutPaper(piece.text, 'anywhere')
  }
  const first = shown.find(({ isGone }) => !isGone)
  const title = first?.isNumbered ? undefined : first
  const name = lettersOf(title?.text ?? '')
  if (title) for (const piece of belowTitle(pieces, title)) piece.isGone ||= isAboutPaper(piece.text, 'top')
  const edges = edgesOf(pieces)
  const repeated = repeatedIn(edges)
  for (const [at, piece] of free.entries()) {
    if (!edges.has(piece) || piece === title) continue
    const { text } = piece
    const words = lettersOf(text)
    const beside = [free[at - 1], free[at + 1]].map((next) => next?.text)
    const isNumber = PAGE_NUMBER.test(text) && !beside.some((next) => isLike(text, next))
    const isTitle = name.length > LEAST && words.includes(name)
    const isOutside = isNumber || isTitle || DECORATED.test(text) || ADDRESS.test(text)
    const isContent = CONTENT.test(text) || GIVEN.test(text)
    piece.isGone = repeated.has(nameOf(text)) || (isOutside && !isContent) || isAboutPaper(text, 'edge')
  }
  return pieces.map(({ isGone, text }) => (isGone ? text.replace(/[^\n]/g, ' ') : text)).join('\n')
}
