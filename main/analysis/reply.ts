import { outlineFromJson } from '../../common/knowledge/jsonOutline'
import { fencedBlocks, type Block } from '../../common/replies/blocks'
import { withoutWrapping } from '../../common/replies/wrapping'
import { simplified } from '../../common/text/simplified'

/** Readers of model replies: the two blocks of the knowledge map, looping transcripts. */

/** The content of the first closed fenced block of a language, or null. */
export function extractFenced(reply: string, language: string): string | null {
  const found = fencedBlocks(reply).find((block) => block.isClosed && block.language === language)
  return found?.text ?? null
}

interface MapReply {
  summary: string
  knowledgeMap: string
  /** The reply ended inside the outline. */
  isCut: boolean
}

const MARKS = '[*_#【】：:]{0,4}[^\\S\\n]{0,4}'
/** The marker lines are meant for the program. */
const SUMMARY_MARK = new RegExp(
  `(?:第\\s?一\\s?块${MARKS}${MARKS}(?:(?:作业)?(?:内容)?总结)?|作业内容总结)${MARKS}${MARKS}`,
)
const MAP_MARK = /[#*【\s]{0,9}(?:第\s?二\s?块|(?:(?:二|2)[、.．]\s?)?知识点思维导图|```)/
const OUTLINE_LINE = /^[ \t\u3000]*(?:[#*+-]{1,6}[ \t]|\d{1,3}[.、)])/

const BRANCH = /^[\s\u3000│├└┌┬─━┃┣┗|+`-]*/

/** A tree that is drawn with lines or blanks only, as a list; the page draws no other. */
function outlineFromTree(text: string): string {
  const open: number[] = []
  const lines = text.split('\n').flatMap((line) => {
    const column = BRANCH.exec(line)![0].length
    const [, round] = /^\w*\(\((.+)\)\)$/.exec(line.trim()) ?? []
    const title = round ?? line.slice(column).trim()
    if (!title || title === 'mindmap') return []
    while (open.length > 0 && open.at(-1)! >= column) open.pop()
    open.push(column)
    return [{ depth: open.length - 1, title }]
  })
  return lines.some(({ depth }) => depth > 0)
    ? lines.map(({ depth, title }) => `${'  '.repeat(depth)}- ${title}`).join('\n')
    : ''
}

const isOutline = (text: string) => text.split('\n').filter((line) => OUTLINE_LINE.test(line)).length > 1

/** Splits the reply of the knowledge-map request into summary and outline; either may be empty. */
export function readMapReply(reply: string): MapReply {
  const { text, isClosed } = outlineIn(reply)
  const compared = simplified(reply)
  const mark = SUMMARY_MARK.exec(compared)
  const from = mark ? mark.index + mark[0].length : 0
  const end = MAP_MARK.exec(compared.slice(from))?.index
  // Without its label, the summary is what stands before the map.
  const said = mark || (end && text) ? reply.slice(from, end && from + end) : ''
  return {
    summary: (mark ? said : withoutWrapping(said)).replace(/^[#*\-\s]+/, '').trim(),
    // Half a line would read like a point of its own.
    knowledgeMap: isClosed ? text : text.slice(0, Math.max(0, text.lastIndexOf('\n'))),
    isCut: !isClosed,
  }
}

function outlineIn(reply: string): Pick<Block, 'text' | 'isClosed'> {
  const blocks = fencedBlocks(reply)
  const named = blocks.filter(({ language }) => language === 'markmap' || language === 'mindmap')
  const found = named.length > 0 ? named : blocks.filter(({ text }) => isOutline(text))
  if (found.length > 0) {
    const text = found.map(({ text }) => text).join('\n')
    const isClosed = found.at(-1)!.isClosed
    return { text: isOutline(text) ? text : outlineFromJson(text) || outlineFromTree(text) || text, isClosed }
  }
  const lines = reply.split('\n')
  const isItem = (line: string) => /^\s*[*+-][ \t]/.test(line)
  const bare = lines.slice(lines.findIndex(isItem), lines.findLastIndex(isItem) + 1).join('\n')
  if (isOutline(bare)) return { text: bare, isClosed: true }
  const tree = blocks.find(({ language }) => ['', 'text', 'mermaid'].includes(language))
  return { text: outlineFromJson(reply) || (tree ? outlineFromTree(tree.text) : ''), isClosed: true }
}

/** What makes two lines the same line of a loop: everything but the question number and the blanks. */
export function loopKey(line: string): string {
  return line.replace(/^\s*(?:[（(]\d{1,3}[)）]|\d{1,3}(?!\d))\s*[.、．)）]?\s*/, '').replace(/\s+/g, '')
}

/**
 * Cuts the tail of a transcript in which the model repeats one line until its output ends. Equal lines inside
 * the text stay: the same mark may stand under many questions.
 */
export function trimTailRepetition(
  input: string | null | undefined,
  minRun = 8,
): { text: string; dropped: number } {
  const text = input ?? ''
  const keys = text.split('\n').map((line) => (line.trim() ? loopKey(line) : null))
  let end = keys.length
  for (let start = loopStart(keys, end, minRun); start >= 0; start = loopStart(keys, end, minRun)) end = start
  const dropped = keys.slice(end).filter((key) => key !== null).length
  return dropped ? { text: text.split('\n').slice(0, end).join('\n').trimEnd(), dropped } : { text, dropped }
}

/** Where the loop begins that ends the first `end` lines, or -1. Blank lines have the key null. */
function loopStart(keys: (string | null)[], end: number, minRun: number): number {
  const filled: number[] = []
  for (let i = end - 1; i >= 0; i--) if (keys[i] !== null) filled.push(i)
  // The output limit may have cut the last line or two, so the loop can end up to two lines earlier.
  for (let skip = 0; skip < 3 && skip < filled.length; skip++) {
    const key = keys[filled[skip]!]
    if (!key) continue
    let stop = skip
    while (stop < filled.length && keys[filled[stop]!] === key) stop++
    if (stop - skip >= minRun) return filled[stop - 1]!
  }
  return -1
}
