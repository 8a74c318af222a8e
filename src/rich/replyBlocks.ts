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

/** A line is under no more of them; a model in a loop would repeat thousands. */
const MOST_TITLES = 12

/**
 * What is new in a block that was opened anew. Before it a model often repeats the titles that it is under, the last
 * lines, or all of them.
 */
function newLines(
  written: readonly string[],
  half: string,
  lines: readonly string[],
  titles = MOST_TITLES,
): readonly string[] {
  for (let from = 0; from <= written.length; from++) {
    const repeated = written.length - from
    // Half a line of marks alone says nothing yet.
    if (!repeated && !/[\p{L}\p{N}]/u.test(half)) break
    if (!lines[repeated]?.startsWith(half)) continue
    if (repeated && written.at(-1) !== lines[repeated - 1]) continue
    if (written.slice(from).every((line, at) => line === lines[at])) return lines.slice(repeated)
  }
  const [first = ''] = lines
  const isTitle = first.trim() && (first.trim() === written[0]?.trim() || /^\s*#/.test(first))
  return titles && isTitle && written.includes(first)
    ? newLines(written, half, lines.slice(1), titles - 1)
    : lines
}

/**
 * A reply with what was written on where it had been cut. A model often opens the block anew, with a word before it;
 * inside the open block all that would be text.
 */
export function withContinuation(before: string, rest: string): string {
  const block = splitBlocks(before).at(-1)
  if (block?.type !== 'code' || block.closed) {
    return before + (/[^\n]$/.test(before) && /^(?:`{3}|~{3})/.test(rest) ? '\n' : '') + rest
  }
  const lines = rest.trimStart().split('\n')
  const opening = lines.slice(0, 3).findIndex((line) => /^\s*(?:[-*+#<`~]|\d+[.)])/.test(line))
  const fence = fenceLine(lines[opening] ?? '')
  // Whether it ends the block or opens it is still being written.
  if (opening === lines.length - 1 && /^(?:[`~]{1,2}$|`{3}|~{3})/.test(lines[opening]!)) return before
  if (!fence?.info || fenceRoute(fence.info).lang !== block.lang) return before + rest

  const lineStart = before.lastIndexOf('\n') + 1
  const cutLine = before.slice(lineStart)
  const half = cutLine.trim() && cutLine
  const written = block.code.split('\n').slice(0, -1)
  const added = newLines(written, half, lines.slice(opening + 1))
  const [first = ''] = added
  if (!half || first.startsWith(half)) return before.slice(0, lineStart) + added.join('\n')
  return before + (/^\s*(?:[-*+#<]|\d+[.)])/.test(first) ? '\n' : '') + added.join('\n')
}
