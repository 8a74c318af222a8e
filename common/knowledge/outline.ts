import { fencedBlocks, type Block } from '../replies/blocks'
import { withoutWrapping } from '../replies/wrapping'
import { outlineFromJson } from './jsonOutline'

/** Finds the outline of a map in a model's reply: as a list, under headings, as JSON or as a drawn tree. */

const LINE = /^[^\S\n]*(?:#{1,6}|[-*+]|\d{1,3}[.、)])[^\S\n]+\S/
/** Text between the blocks may be numbered, too. */
const FIRST_LINE = /^[^\S\n]*(?:#{1,6}|[-*+])[^\S\n]+\S/
/** A title that needs no other sign; the label of the block is none. */
const BOLD_LINE = /^[^\S\n]*\*\*(?![^*\n]{0,40}思维导图)[^*\n]+\*\*[：:]?[^\S\n]*$/
/** Signs that open no list in Markdown. */
const BULLET = /^([^\S\n]{0,40})[•●○▪◦·–—－](?=[^\S\n])/gm

/** Settings of the program that draws such maps. */
export const OUTLINE_SETTINGS = /^\s*---[^\S\n]*\n\s*\w+:[^]{0,300}?\n[^\S\n]*---[^\S\n]*\n/

const isOutline = (text: string) => text.split('\n').filter((line) => LINE.test(line)).length > 1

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

const DRAWN = /[├└┣┗]/

/** A drawn tree without a block around it, from its title on. */
function drawnIn(lines: readonly string[]): string {
  const first = lines.findIndex((line) => DRAWN.test(line))
  return lines.slice(Math.max(0, first - 1), lines.findLastIndex((line) => DRAWN.test(line)) + 1).join('\n')
}

/** Empty when there is none; not closed when the reply ended inside of it. */
export function findOutline(reply: string): Pick<Block, 'text' | 'isClosed'> {
  const written = reply.replace(BULLET, '$1-')
  const blocks = fencedBlocks(written)
  const named = blocks.filter(({ language }) => language === 'markmap' || language === 'mindmap')
  const found = named.length > 0 ? named : blocks.filter(({ text }) => isOutline(text))
  if (found.length > 0) {
    const text = found.map(({ text }) => text.replace(OUTLINE_SETTINGS, '').trim()).join('\n')
    const isClosed = found.at(-1)!.isClosed
    return { text: isOutline(text) ? text : outlineFromJson(text) || outlineFromTree(text) || text, isClosed }
  }
  const lines = withoutWrapping(written).split('\n')
  let first = lines.findIndex((line) => FIRST_LINE.test(line))
  for (let at = first - 1; at >= 0 && (BOLD_LINE.test(lines[at]!) || !lines[at]!.trim()); at--)
    if (lines[at]!.trim()) first = at
  const last = lines.findLastIndex((line) => LINE.test(line))
  const bare = first < 0 ? '' : lines.slice(first, last + 1).join('\n')
  if (isOutline(bare)) return { text: bare, isClosed: true }
  const tree =
    blocks.find(({ language, text }) => ['', 'text', 'mermaid'].includes(language) || DRAWN.test(text))
      ?.text ?? drawnIn(lines)
  return { text: outlineFromJson(written) || outlineFromTree(tree), isClosed: true }
}
