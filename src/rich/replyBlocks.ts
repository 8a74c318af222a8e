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

export function fenceLine(line: string) {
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
