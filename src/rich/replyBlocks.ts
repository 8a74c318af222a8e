/** Cuts a model's reply into running text and fenced blocks, and knows which blocks are shown as cards. */

const FENCE_LINE_RE = /^ {0,3}(`{3,}|~{3,})[ \t]*([^\n]*)$/

export type FenceRoute = 'markmap' | 'html' | 'geogebra' | 'other'

type ReplyBlock =
  | { type: 'md'; text: string }
  | {
      type: 'code'
      route: FenceRoute
      lang: string
      code: string
      /** The characters that opened the block; only as many of the same kind close it. */
      marker: string
      closed: boolean
    }

const ROUTES: Record<Exclude<FenceRoute, 'other'>, string[]> = {
  markmap: ['markmap', 'mindmap', 'mind-map', 'mm', '思维导图'],
  html: ['html', 'htm', 'html5', 'xhtml'],
  geogebra: ['geogebra', 'ggb', '几何', 'geo'],
}

export function fenceRoute(info: string): { route: FenceRoute; lang: string } {
  const word = info
    .trim()
    .split(/[\s,;{]/, 1)[0]!
    .toLowerCase()
  for (const [route, words] of Object.entries(ROUTES) as [FenceRoute, string[]][]) {
    if (words.includes(word)) return { route, lang: route }
  }
  return { route: 'other', lang: word }
}

function fenceLine(line: string) {
  const match = FENCE_LINE_RE.exec(line)
  return match && { marker: match[1]!, info: match[2]!.trim() }
}

export function splitBlocks(text: string): ReplyBlock[] {
  const lines = text.split('\n')
  const blocks: ReplyBlock[] = []
  let ordinary: string[] = []
  const endText = () => {
    const joined = ordinary.join('\n')
    if (joined.trim()) blocks.push({ type: 'md', text: joined })
    ordinary = []
  }
  for (let at = 0; at < lines.length; at++) {
    const fence = fenceLine(lines[at]!)
    // Three backticks that are closed on the same line are code within the text, not an open block.
    if (!fence || (fence.marker[0] === '`' && fence.info.includes('`'))) {
      ordinary.push(lines[at]!)
      continue
    }
    endText()
    const code: string[] = []
    let closed = false
    for (at++; at < lines.length && !closed; at++) {
      const end = fenceLine(lines[at]!)
      closed = !!end && !end.info && end.marker.startsWith(fence.marker)
      if (!closed) code.push(lines[at]!)
    }
    at--
    blocks.push({
      type: 'code',
      ...fenceRoute(fence.info),
      code: code.join('\n'),
      marker: fence.marker,
      closed,
    })
  }
  endText()
  return blocks
}

/** Whether a reply holds a finished card, which needs a wide bubble. */
export const hasRichBlocks = (blocks: ReplyBlock[]): boolean =>
  blocks.some((block) => block.type === 'code' && block.closed && block.route !== 'other')

/** Closes a block that a reply left open, so that a continuation doesn't land inside it. */
export function closeOpenFence(text: string): string {
  const last = splitBlocks(text).at(-1)
  return last?.type === 'code' && !last.closed ? `${text.trimEnd()}\n${last.marker}` : text
}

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

/** What a model says before it goes on, though it is asked not to: 好的，接着上面：, （接上文） */
const LEAD = /^\s*[（(]?([^\n：:）)。！!…]{2,24})(?:[：:）)。！!…]+[^\S\n]*\n*|\n+)/
const RESUMES = /接着|接上|继续|续写/g
const BESIDE =
  /好的?|没问题|我们?|上一条|[上前]面|[上前]?文|刚才|之前|断开|剩下|没写?完|回答|内容|部分|地方|补充|生成|完整|往下|下去|如下|[的来从把处写讲说，,\s]/g

function leadOf(text: string): string {
  const [lead = '', words = ''] = LEAD.exec(text) ?? []
  const beside = words.replace(RESUMES, '')
  return beside !== words && !beside.replace(BESIDE, '') ? lead : ''
}

/** A line is under no more titles than that; a model in a loop would repeat thousands. */
const MOST_TITLES = 12

const lettersIn = (text: string): number => text.replace(/<[^<>]*>/g, '').match(/[\p{L}\p{N}]/gu)?.length ?? 0

/** Whether it stands twice in a row only because it was written twice. */
function isRepetition(text: string): boolean {
  const letters = lettersIn(text)
  return letters > 2 || (letters === 2 && text.length > 3)
}

/** A table's rule goes on with the same signs. */
const RULE = /^[\s|:=_~-]*$/

/** What follows the end of `before` in a text that begins with it once more. */
function afterRepetition(before: string, text: string, isAnew: boolean): string | undefined {
  const written = before.trimEnd()
  const isHalf = !/\n\s*$/.test(before)
  for (const [end, start] of [
    [`\n${written}`, `\n${text}`],
    [written, text],
  ] as const) {
    const length = repeatedEnd(end, start)
    const again = start.slice(0, length)
    // Whoever writes half a line from its beginning has begun it anew; an item may begin like the whole one above it.
    const isLine = isHalf && start !== text && length > (isAnew ? 1 : 2) && (isAnew || !RULE.test(again))
    if (isLine || (isRepetition(again) && (isHalf || /^(?:\n|$)/.test(start.slice(length)))))
      return start.slice(length)
  }
  return undefined
}

/** Fewer characters don't tell yet what they begin. */
const TELLING = 8

/**
 * A reply with what was written on where it had been cut. Where the rest begins with the end of what is there, be it
 * after a word before it or in a block that was opened anew, it takes the place of that end. While more is being
 * written, what may still become such a beginning isn't shown.
 */
export function withContinuation(before: string, rest: string, isWriting = false): string {
  if (isWriting && rest.length < TELLING) return before
  const block = splitBlocks(before).at(-1)
  const open = block?.type === 'code' && !block.closed ? block : undefined
  const lead = leadOf(isWriting ? `${rest}：` : rest)
  const text = rest.slice(lead.length)
  const opening = /^\s*([^\n]*)\n?/.exec(text)!
  // Whether it ends the block or opens it is still being written.
  if (open && opening[0] === text && /^(?:[`~]{1,2}|(?:`{3}|~{3})[^`~\n]+)$/.test(opening[1]!)) return before
  const fence = fenceLine(opening[1]!)
  const isAnew = !!open && !!fence?.info && fenceRoute(fence.info).lang === open.lang

  let next = isAnew ? text.slice(opening[0].length) : text
  for (let titles = 0; titles <= MOST_TITLES; titles++) {
    const added = afterRepetition(before, next, isAnew)
    if (added !== undefined) return before.trimEnd() + added
    // It may be repeating the titles that the line is under.
    const [title = ''] = next.split('\n', 1)
    const isTitle = isAnew && title.trim() && (title.startsWith('#') || open.code.startsWith(`${title}\n`))
    if (!isTitle || !`\n${open.code}`.includes(`\n${title}\n`)) break
    next = next.slice(title.length + 1)
  }
  if (isWriting && before.includes(next.trim())) return before
  const isLine = (isAnew || lead || fence) && /^\s*(?:[-*+]\s|[#<]|\d+[.)]|`{3}|~{3})/.test(next)
  if (!isLine) return before + next
  const half = before.slice(before.lastIndexOf('\n') + 1)
  if (half.trim()) return `${before}\n${next.replace(/^\n+/, '')}`
  return (/^\s/.test(next) ? before.slice(0, before.length - half.length) : before) + next.replace(/^\n+/, '')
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
