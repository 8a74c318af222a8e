/** Joins a reply that was cut with what a model wrote when it was asked to go on. */
import { closeOpenFence, fenceLine, fenceRoute, splitBlocks } from './replyBlocks'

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

/** What a model says before it goes on, though it is asked not to: 好的，接着上面：, （接上文）, （续） */
const LEAD = /^\s*[（(]?([^\n：:）)。！!…]{1,60})(?:[：:）)。！!…]+[^\S\n]*\n*|\n+)/
const RESUMES = /接着|接上|继续|续写?|\bcontinu(?:ing|ed|e)\b/gi
const BESIDE =
  /好的?|没问题|我们?|上一条|[上前]面|[上前]?文|刚才|之前|断开|剩下|没写?完|回答|内容|部分|地方|补充|生成|完整|往下|下去|如下|[的来从把处写讲说，,\s]|\b(?:sure|ok|okay|here|is|the|my|rest|of|answer|from|where|it|i|we|left|off|stopped)\b/gi

function leadOf(text: string): string {
  const [lead = '', words = ''] = LEAD.exec(text) ?? []
  const beside = words.replace(RESUMES, '')
  return beside !== words && !beside.replace(BESIDE, '') ? lead : ''
}

/** What makes a line an item; a number behind a dash makes it a calculation. */
const ITEM = /^(?:[-*+•] +(?![\d\s])|\d+[.、)）](?!\d)|[（(]\d+[)）]|[①-⑳])/
const itemOf = (line: string) => ITEM.exec(line.trimStart())?.[0].trim()
const TITLE = /^#{1,6} /
const isRow = (line: string) => line.startsWith('|')
const cellsOf = (row: string) => row.trimEnd().split('|').length
/** A table's rule goes on with the same signs. */
const RULE = /^[\s|:=_~-]*$/

const withoutTags = (text: string) => text.replace(/<[^<>]*>/g, '')
const lettersOf = (text: string) => withoutTags(text).replace(/[^\p{L}\p{N}]/gu, '')
const hasManyWords = (text: string): boolean =>
  new Set(withoutTags(text).match(/\p{Script=Han}|[a-z]+|\d+(?:\.\d+)?/giu)).size > 1

/** Signs that draw a line go on with the same. */
const DRAWN = /^\s*[=_~-]{2,}\s*$/
const CLAUSE = /^\s*[^，。！？、,!?\n]{1,4}[，。！？、,!?]\s*$/
const CLAUSE_BEHIND = /^[，。！？、,!?][^，。！？、,!?\n]{1,4}$/
const CLAUSE_END = /(?:^|[\s，。！？、,!?“])$/
const CLAUSE_START = /^(?:$|[\s，。！？、,!?”])/

/** How many letters and numbers a formula or a text has in it. */
const termsIn = (text: string): number => lettersOf(text.replace(/\\[a-z]+/g, '')).length

const withoutBlanks = (text: string) => text.replace(/\s+/g, '')

function sameBeginning(a: string, b: string): number {
  let length = 0
  while (length < a.length && a[length] === b[length]) length++
  return length
}

function sameEnd(a: string, b: string): number {
  let length = 0
  while (length < a.length && a.at(-1 - length) === b.at(-1 - length)) length++
  return length
}

/** The last one may end otherwise: Happy birthday, dear Tom. */
const MOST = 0.7

/** Whether a text says something again itself: "1/5 + 1/5 + 1/5", "两只老虎，两只老虎，跑得快". */
function isSaidAgain(again: string, earlier: string, added: string): boolean {
  if (DRAWN.test(again)) return true
  if (CLAUSE.test(again) && CLAUSE_END.test(earlier)) return true
  if (CLAUSE_BEHIND.test(again) && CLAUSE_START.test(added)) return true
  // What was written twice stands there twice, a row of equal terms goes on on either side.
  const [term, before, after] = [
    again,
    earlier.slice(-2 * again.length),
    added.slice(0, 2 * again.length),
  ].map(withoutBlanks)
  const beyond =
    term!.slice(0, sameBeginning(term!, after!)) + term!.slice(term!.length - sameEnd(term!, before!))
  const terms = termsIn(beyond)
  return terms > 0 && terms >= termsIn(term!) * MOST
}

/** Whether something stands twice in a row within a line only because it was written twice. */
function isRepetition(text: string, isWithinWord: boolean): boolean {
  const { length } = lettersOf(text)
  return (
    (length > 2 || (length === 2 && text.length > 3)) &&
    (isWithinWord || text.includes('\\') || hasManyWords(text))
  )
}

/** A row has as many cells as the one above it, and a table's rule goes on with the same signs. */
function isRestOfRow(before: string, text: string): boolean {
  const [above = '', half = ''] = before.split('\n').slice(-2)
  return (
    isRow(text) && isRow(half) && isRow(above) && cellsOf(half + text.split('\n', 1)[0]!) <= cellsOf(above)
  )
}

const firstSign = (text: string) => /[^\s*“”"'‘’]/.exec(text)?.[0]

/** Whether half a line is written once more in slightly other words or signs. */
function isReworded(half: string, text: string): boolean {
  const [line = ''] = text.split('\n', 1)
  const item = itemOf(half)
  if (item && /[^-*+•]/.test(item)) return item === itemOf(line)
  const letters = lettersOf(half)
  return (
    /\p{L}{2}/u.test(letters) &&
    letters.length > 3 &&
    firstSign(half) === firstSign(text) &&
    hasManyWords(half) &&
    !isRow(half) &&
    !CLAUSE.test(half) &&
    lettersOf(line).startsWith(letters)
  )
}

/** What follows the end of `before` in a text that begins with it once more. */
function afterRepetition(before: string, text: string, isAnew: boolean): string | undefined {
  const written = before.trimEnd()
  const isHalf = !/\n\s*$/.test(before)
  for (const [end, start] of [
    [`\n${written}`, `\n${text}`],
    [written, text],
  ] as const) {
    const length = repeatedEnd(end, start)
    const [again, added] = [start.slice(0, length), start.slice(length)]
    const earlier = end.slice(0, end.length - length)
    // "| 2 |" is no beginning of "| 2.5 |".
    const isOtherWord = written !== before && /^(?:\w|\.\d)/.test(added)
    if (!length || isOtherWord || isSaidAgain(again, earlier, added)) continue
    if (start !== text) {
      // Whoever writes half a line from its beginning has begun it anew; an item may begin like the whole one above it.
      const isBegun = length > (isAnew || isRow(text) ? 1 : 2) && !isRestOfRow(before, text)
      if (isHalf ? isBegun : lettersOf(again).length > 2 && /^(?:\n|$)/.test(added)) return added
    } else if (isHalf && !again.includes('\n')) {
      const isWithinWord = written === before && /\w$/.test(before) && /^\w/.test(text)
      // "kind a" and "nd always" only look alike.
      const isWhole =
        !/[\w.]$/.test(earlier) || !/^\w/.test(again) || lettersOf(again).replace(/\d/g, '').length > 4
      if (isWhole && isRepetition(again, isWithinWord)) return added
    }
  }
  return undefined
}

/** (2) and ② also stand within a line. */
const OWN_LINE = /^(?:[-*+•] +[^\d\s]|\d+[.、] *[^\d\s])/

/** Whether a text begins the next line, though nothing says so: a new answer seldom begins with a line's end. */
function isNextLine(before: string, text: string): boolean {
  const [above = '', last = ''] = `\n${before}`.split('\n').slice(-2)
  const isTitle = TITLE.test(last)
  if (!/[^\s#*]$/.test(last)) return false
  if (TITLE.test(text)) return true
  if (isRow(text))
    return (
      isRow(last) &&
      last.endsWith('|') &&
      (RULE.test(text.split('\n', 1)[0]!) || cellsOf(last) === cellsOf(above))
    )
  return (
    OWN_LINE.test(text) &&
    !/\d[.:]?$/.test(last) &&
    (isTitle || !!itemOf(last) || /(?:[。！？：；:;?!.]|\$\$)$/.test(last))
  )
}

const TABLE_HEAD = /^\|.*\n\|[|: -]+(?=\n)/

/** A line is under no more titles than that; a model in a loop would repeat thousands. */
const MOST_TITLES = 12

/** Fewer characters don't tell yet what they begin. */
const TELLING = 8

/**
 * A reply with what was written on where it had been cut. Where the rest begins with the end of what is there, be it
 * after a word before it or in a block that was opened anew, it takes the place of that end. While more is being
 * written, what may still become such a beginning isn't shown.
 */
export function withContinuation(before: string, rest: string, isWriting = false): string {
  if (!before) return rest
  if (isWriting && rest.length < TELLING) return before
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
  const isInTable = isRow(before.trimEnd().split('\n').at(-1)!)
  const half = before.slice(before.lastIndexOf('\n') + 1)
  let next = start
  for (let titles = 0; titles <= MOST_TITLES; titles++) {
    const added = afterRepetition(before, next, isAnew)
    if (added !== undefined) return before.trimEnd() + added
    if (isWriting && before.includes(next.trim())) return before
    if (isReworded(half, next)) return before.slice(0, before.length - half.length) + next.trimStart()
    const head = isInTable ? TABLE_HEAD.exec(next)?.[0] : undefined
    const title = head ?? next.split('\n', 1)[0]!
    const isTitle = head || title.startsWith('#') || (isAnew && open.code.startsWith(`${title}\n`))
    if (!title.trim() || !isTitle || !above.includes(`\n${title}\n`)) break
    next = next.slice(title.length + 1)
    if (!isAnew) next = next.replace(/^\n+/, '')
  }
  // A title may stand in a text twice.
  if (!isAnew && !isInTable) next = start
  const isLine = (isAnew || lead || fence) && /^\s*(?:[-*+]\s|[#<]|\d+[.)]|`{3}|~{3})/.test(next)
  if (/^\n/.test(next) || (!isLine && !isNextLine(before, next))) return before + next
  return half.trim()
    ? `${before}\n${next}`
    : (/^\s/.test(next) ? before.slice(0, before.length - half.length) : before) + next
}

/** A request that wrote on: its text holds what was there before, too. */
type WrittenOn = { text: string; reason: string }

/** A continued reply once no more of it comes. */
export function endedContinuation(before: string, { text, reason }: WrittenOn, answer: string): string {
  // What went in circles was shown while it came; the answer holds what is worth keeping.
  const rest = text === before || reason === 'repeat' ? answer : text.slice(before.length)
  const whole = withContinuation(before, rest)
  // A block that is still to be finished stays open for the rest of it.
  return reason === 'length' ? whole : closeOpenFence(whole)
}
