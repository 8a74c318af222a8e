import { findOutline } from '../../common/knowledge/outline'
import { fencedBlocks } from '../../common/replies/blocks'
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
/** A picture belongs to it in its own line; one above ends the summary. */
const MAP_MARK =
  /(?:\n[#*【 \uFE0F\p{Extended_Pictographic}]{1,9}|[#*【\s]{0,9})(?:第\s?二\s?块|(?:(?:二|2)[、.．]\s?)?知识点思维导图|```)/u
const MAP_LINE = /^\s*(?!\s)[^\n`]*(?:第\s?二\s?块|知识点思维导图)[^\n`-]*/

/** Splits the reply of the knowledge-map request into summary and outline; either may be empty. */
export function readMapReply(reply: string, isWhole = false): MapReply {
  const compared = simplified(reply)
  const mark = SUMMARY_MARK.exec(compared)
  const from = mark ? mark.index + mark[0].length : 0
  const end = MAP_MARK.exec(compared.slice(from))?.index
  const { text, isClosed } = findOutline(reply.slice(from + (end ?? 0)).replace(MAP_LINE, ''))
  // A model that ended by itself may forget the fence below its points.
  const isCut = !isClosed && !(isWhole && text.includes('\n'))
  // Without its label, the summary is what stands before the map.
  const said = mark || (end && text) ? reply.slice(from, end && from + end) : ''
  return {
    summary: (mark ? said : withoutWrapping(said)).replace(/^[#*\-\s]+/, '').trim(),
    // Half a line would read like a point of its own.
    knowledgeMap: isCut ? text.slice(0, Math.max(0, text.lastIndexOf('\n'))) : text,
    isCut,
  }
}

/** What makes two lines the same line of a loop: everything but the question number and the blanks. */
export function loopKey(line: string): string {
  return line.replace(/^\s*(?:[（(]\d{1,3}[)）]|\d{1,3}(?!\d))\s*[.、．)）]?\s*/, '').replace(/\s+/g, '')
}

/**
 * Cuts the tail of a transcript in which the model repeats one line until its output ends. Equal lines inside
 * the text stay: the same mark may stand under many questions. A reply that ended by itself may well end in a line that
 * was copied ten times, as homework asks.
 */
export function trimTailRepetition(
  input: string | null | undefined,
  finish?: string,
): { text: string; dropped: number } {
  const text = input ?? ''
  const minRun = finish === 'length' ? 8 : 40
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
