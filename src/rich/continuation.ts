/** Joins a reply that was cut with what a model wrote when it was asked to go on. */
import { closeOpenFence, fenceLine, fenceRoute, splitBlocks } from './replyBlocks'

/** What a model says before it goes on, though it is asked not to: 好的，接着上面：, （续）, ... */
const LEAD = /^\s*[（(]?([^\n：:）)。！!…]{1,60})(?:[：:）)。！!…]+[^\S\n]*\n*|\n+)/
const RESUMES = /接着|接上|继续|续写?|\bcontinu(?:ing|ed|e)\b/gi
const BESIDE =
  /好的?|没问题|我们?|上一条|[上前]面|[上前]?文|刚才|之前|断开|剩下|没写?完|回答|内容|部分|地方|补充|生成|完整|往下|下去|如下|[的来从把处写讲说，,\s]|\b(?:sure|ok|okay|here|is|the|my|rest|of|answer|from|where|it|i|we|left|off|stopped)\b/gi

function leadOf(text: string): string {
  const [lead = '', words = ''] = LEAD.exec(text) ?? []
  const beside = words.replace(RESUMES, '')
  return beside !== words && !beside.replace(BESIDE, '') ? lead : ''
}

const WIDE = '，。：；！？（）“”‘’'
const NARROW = ',.:;!?()""\'\''
/** The same in length: a model that repeats a line may write its signs in the other way. */
const unified = (text: string): string =>
  text.replace(/[，。：；！？（）“”‘’]/g, (sign) => NARROW[WIDE.indexOf(sign)]!)

/**
 * How long the longest beginning of a text is that another one ends with. Each character is looked at a few times at
 * most, also among thousands of equal signs.
 */
function repeatedEnd(written: string, text: string): number {
  const start = text.slice(0, written.length)
  /** For each beginning of it the longest shorter one that it ends with. */
  const shorter = new Uint32Array(start.length + 1)
  for (let at = 1, length = 0; at < start.length; at++) {
    while (length && start[at] !== start[length]) length = shorter[length]!
    if (start[at] === start[length]) length++
    shorter[at + 1] = length
  }
  let length = 0
  for (let at = written.length - start.length; at < written.length; at++) {
    while (length && written[at] !== start[length]) length = shorter[length]!
    if (written[at] === start[length]) length++
  }
  return length
}

/**
 * Whether something stands twice in a row only because it was written twice: three characters or six letters do. Digits
 * and tags repeat themselves of their own accord.
 */
function isRepetition(text: string): boolean {
  const words = text.replace(/<[^<>]*>|\\[a-z]+/gi, '')
  const count = (words.match(/\p{L}/gu)?.length ?? 0) - (words.match(/[a-z]/gi)?.length ?? 0) / 2
  return count > 2 || (count === 2 && text.length > 3)
}

const firstWord = (text: string) => /^[^\S\n]*(\S+)/.exec(text)?.[1]

/** A table's rule goes on with the same signs. */
const RULE = /^[\s|:=_~-]*$/

const cellsOf = (row: string) =>
  row
    .trim()
    .replace(/^\||\|$/g, '')
    .split(/(?<!\\)\|/).length
const bare = (text: string) => text.replace(/\s/g, '')

/**
 * Where the row of a table begins that is written once more: joined, it would have more cells than the others. No table
 * has the same row twice in succession.
 */
function rowBegunAnew(before: string, text: string): number | undefined {
  const from = before.lastIndexOf('\n') + 1
  const half = before.slice(from)
  const last = before.lastIndexOf('\n', from - 2) + 1
  const above = before.slice(last, from)
  const [row = '', below = ''] = text.split('\n', 2)
  if (!row.startsWith('|')) return undefined
  if (bare(above) === bare(row)) return half ? undefined : last
  if (!half.trimStart().startsWith('|') || !bare(row).startsWith(bare(half))) return undefined
  const other = [above, below].find((line) => line.trimStart().startsWith('|'))
  return other && cellsOf(half + row) > cellsOf(other) ? from : undefined
}

/** Whether the next cells, of which more are being written, may still turn out to be the row's first ones. */
function mayBeRow(before: string, text: string): boolean {
  const [half, row] = [bare(before.slice(before.lastIndexOf('\n') + 1)), bare(text)]
  return /^\|/.test(half) && /^\|[^\n]*\n?$/.test(text) && (row.startsWith(half) || half.startsWith(row))
}

const FORMULA_SIGN = /\$\$?|\\[()[\]]/g

/** Where the formula begins that is written once more: inside of one, none can begin. */
function formulaBegunAnew(before: string, text: string): number | undefined {
  const paragraph = before.lastIndexOf('\n\n') + 1
  let open: number | undefined
  for (const { 0: sign, index } of before.slice(paragraph).matchAll(FORMULA_SIGN))
    open = open === undefined && !/[)\]]/.test(sign) ? paragraph + index : undefined
  if (open === undefined || !text.startsWith(before.slice(open))) return undefined
  // A second sign may belong to the first: then an odd number of them follows.
  const isSecond =
    open === before.length - 1 && (text.split('\n\n', 1)[0]!.match(/\$/g)?.length ?? 0) % 2 === 1
  return isSecond ? undefined : open
}

/** What follows the end of `before` in a text that begins with it once more. */
function afterRepetition(before: string, text: string, isAnew: boolean): string | undefined {
  const written = before.trimEnd()
  const isHalf = !/\n\s*$/.test(before)
  for (const [end, start] of [
    [`\n${written}`, `\n${text}`],
    [written, text],
  ] as const) {
    const length = repeatedEnd(unified(end.slice(-start.length)), unified(start))
    const [again, added] = [start.slice(0, length), start.slice(length)]
    // "12 + 12 + 12" and "| 2 | 2.5 |" go on like that.
    const isRow =
      firstWord(added) === firstWord(again.trimStart()) || (written !== before && /^[\w.]/.test(added))
    if (!length || isRow) continue
    const isLine = start !== text
    // Whoever writes half a line from its beginning has begun it anew; an item may begin like the whole one above it.
    const isBegun = isLine && isHalf && length > (isAnew ? 1 : 2) && (isAnew || !RULE.test(again))
    const isRepeated = isRepetition(again) && (isHalf || /^(?:\n|$)/.test(added))
    if (isBegun || (isRepeated && (isLine || !again.includes('\n')))) return added
  }
  return undefined
}

/** Services cut blanks off a reply, so that the next item may come without its line's end; "x - 3" is none. */
const OWN_LINE = /^(?:[-*+] [^\d\s]|#{1,6} )/

/** A line is under no more titles than that; a model in a loop would repeat thousands. */
const MOST_TITLES = 12
/** Fewer characters don't tell yet what they begin. */
const FIRST = 8

/**
 * A reply with what was written on where it had been cut. Where the rest begins with the end of what is there, be it
 * after a word before it or in a block that was opened anew, it takes the place of that end. While more is being
 * written, what may still become such a beginning isn't shown.
 */
export function withContinuation(before: string, rest: string, isWriting = false): string {
  if (!before) return rest
  if (isWriting && rest.length < FIRST) return before
  const block = splitBlocks(before).at(-1)
  const open = block?.type === 'code' && !block.closed ? block : undefined
  const lead = leadOf(isWriting ? `${rest}：` : rest)
  const text = rest.slice(lead.length)
  const opening = /^\s*([^\n]*)\n?/.exec(text)!
  // Whether it ends the block or opens it is still being written.
  if (
    open &&
    opening[0] === text &&
    !/[`~]$/.test(before) &&
    /^(?:[`~]{1,2}|(?:`{3}|~{3})[^`~\n]+)$/.test(opening[1]!)
  )
    return before
  const fence = fenceLine(opening[1]!)
  const isAnew = !!open && !!fence?.info && fenceRoute(fence.info).lang === open.lang
  const start = isAnew ? text.slice(opening[0].length) : text

  // It may be repeating the titles that the line is under, be they those of a table.
  const above = `\n${open ? open.code : before}`
  let next = start
  for (let titles = 0; titles <= MOST_TITLES; titles++) {
    const begun = rowBegunAnew(before, next) ?? formulaBegunAnew(before, next)
    if (begun !== undefined) return before.slice(0, begun) + next
    if (isWriting && mayBeRow(before, next)) return before
    const added = afterRepetition(before, next, isAnew)
    if (added !== undefined) return before.trimEnd() + added
    const [title = ''] = next.split('\n', 1)
    const isTitle = /^[#|]/.test(title) || (isAnew && title.trim() && open.code.startsWith(`${title}\n`))
    if (!isTitle || !above.includes(`\n${title}\n`)) break
    next = next.slice(title.length + 1).replace(/^\n+/, '')
  }
  // A title may stand in a text twice.
  if (!isAnew) next = start
  if (isWriting && before.includes(next.trim())) return before
  const isLine =
    ((isAnew || lead || fence) && /^(?:[^\S\n]*(?:[-*+]\s|[#<]|\d+[.)])|`{3}|~{3})/.test(next)) ||
    (/[\p{L}\p{N}。！？；：）)]$/u.test(before) && OWN_LINE.test(next))
  if (!isLine) return before + next
  const half = before.slice(before.lastIndexOf('\n') + 1)
  if (half.trim()) return `${before}\n${next}`
  return (/^\s/.test(next) ? before.slice(0, before.length - half.length) : before) + next
}

/** A reply whose continuation has come to its end: `text` is all that was shown, and `answer` only what is new. */
export function endedContinuation(
  before: string,
  { text, reason }: { text: string; reason: string },
  answer: string,
): string {
  // What went in circles was shown while it came; the answer holds what is worth keeping.
  const rest = text === before || reason === 'repeat' ? answer : text.slice(before.length)
  const whole = withContinuation(before, rest)
  // A block that is still to be finished stays open for the rest of it.
  return reason === 'length' ? whole : closeOpenFence(whole)
}
