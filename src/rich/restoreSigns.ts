/**
 * Exercises use the signs of Markdown for themselves: 2*3*4, 甲__乙__, [B](正确). After parsing, whatever can't be
 * meant as markup is put back as it was written.
 */
import type { Break, List, Nodes, Parent, PhrasingContent, Root, Table, Text } from 'mdast'
import { isAddress } from '../../common/text/markup'
import { UNDERLINED } from '../../common/text/underlined'
import { MARKS } from './markdownMath'
import { isEmphasis, isStrong, isStruck, isUnderscoredStrong } from '../../common/text/signs'

/** What no pupil, teacher or model means when the signs for it turn up: underlined titles, definitions, markup. */
const UNWANTED = [
  'setextUnderline',
  'definition',
  'codeIndented',
  'htmlFlow',
  'htmlText',
  'gfmFootnoteDefinition',
  'gfmFootnoteCall',
  'gfmPotentialFootnoteCall',
]

const LONGEST_CHANCE = 1000
type Marked = Extract<PhrasingContent, Parent>

/** Whether the signs of a node are signs of the text. */
function isText(node: Marked, source: string): boolean {
  const start = node.position!.start.offset!
  const end = node.position!.end.offset!
  const isUnderscored = source[start] === '_'
  // Nobody types so much between two signs by chance, and signs may stand inside each other.
  if (end - start > LONGEST_CHANCE) return isUnderscored
  const clean = (from: number, to: number) => source.slice(from, to).replace(MARKS, '')
  const signed = {
    whole: clean(start, end),
    before: clean(Math.max(0, start - 3), start),
    after: clean(end, end + 3),
  }
  switch (node.type) {
    case 'emphasis':
      return isUnderscored || !isEmphasis(signed)
    case 'strong':
      return isUnderscored ? !isUnderscoredStrong(signed) : !isStrong(signed)
    case 'delete':
      return !isStruck(signed)
    case 'link':
      return signed.whole[0] === '[' && !isAddress(node.url)
    default:
      return false
  }
}

/** The signs around the children of a node, which they leave when the node goes. */
function signsOf({ position, children }: Marked, source: string): Text[] {
  const start = position!.start.offset!
  const end = position!.end.offset!
  const from = children[0]?.position?.start.offset ?? end
  const to = children.at(-1)?.position?.end.offset ?? end
  return [source.slice(start, from), source.slice(to, end)].map((value) => ({ type: 'text', value }))
}

/** Items keep the numbers that they were given, which may be those of the questions to correct. */
function keepNumbers(list: List, source: string): void {
  const marks = list.children.map(({ position }) =>
    /^(\d+)([.)])/.exec(source.slice(position!.start.offset, position!.start.offset! + 11)),
  )
  const numbers = marks.map((mark) => Number(mark?.[1]))
  if (marks[0]?.[2] === ')') list.data = { hProperties: { className: ['round'] } }
  if (numbers.length > 1 && numbers.every((number) => number === numbers[0])) return
  list.children.forEach((item, at) => {
    if (numbers[at] !== numbers[0]! + at) item.data = { hProperties: { value: String(numbers[at]) } }
  })
}

/** A row may be longer than the first one. */
function keepCells(table: Table): void {
  const columns = table.children.reduce((most, row) => Math.max(most, row.children.length), 0)
  table.align = Array.from({ length: columns }, (_, at) => table.align?.[at] ?? null)
}

const BREAK = /<br\s{0,9}\/?>/i
const withBreaks = (text: Text): PhrasingContent[] =>
  text.value
    .split(BREAK)
    .flatMap((value, at) => [...(at ? [{ type: 'break' } satisfies Break] : []), { ...text, value }])

/** A model repeats the words of a question with their tags. */
const withLines = (node: PhrasingContent): PhrasingContent[] =>
  node.type !== 'text'
    ? [node]
    : node.value.split(UNDERLINED).map((value, at) => {
        const words = { ...node, value }
        return at % 2 ? { type: 'emphasis', data: { hName: 'u' }, children: [words] } : words
      })

const fixed = (blanks: string) => blanks.replaceAll('\t', '    ').replaceAll(' ', '\u00a0')

/** Lines of a paragraph keep the blanks that they begin with: columns of numbers, the lines of a program. */
function keepIndents({ children, position }: Parent, source: string): void {
  for (const node of children) {
    if (node.type !== 'text' || !node.position) continue
    const { start, end } = node.position
    const indents = source.slice(start.offset, end.offset).matchAll(/\n([ \t]*)/g)
    node.value = node.value.replace(/\n/g, (lineEnd) => lineEnd + fixed(indents.next().value?.[1] ?? ''))
  }
  const [first] = children
  if (first?.type !== 'text') return
  const { column, offset } = position!.start
  first.value = fixed(source.slice(offset! - column + 1, offset)) + first.value
}

function visit(parent: Parent, source: string, inCell: boolean): void {
  const children = parent.children as Nodes[]
  parent.children = children.flatMap((node): Nodes[] => {
    if (node.type === 'text') return (inCell ? withBreaks(node) : [node]).flatMap(withLines)
    if (!('children' in node)) return [node]
    if (node.type === 'list' && node.ordered) keepNumbers(node, source)
    if (node.type === 'table') keepCells(node)
    if (node.type === 'paragraph' && parent.type === 'root') keepIndents(node, source)
    const signs = node.position && isText(node as Marked, source) && signsOf(node as Marked, source)
    visit(node, source, inCell || node.type === 'tableCell')
    return signs ? [signs[0]!, ...node.children, signs[1]!] : [node]
  }) as Parent['children']
}

export function restoreSigns(this: { data(): object }) {
  const data: { micromarkExtensions?: object[] } = this.data()
  data.micromarkExtensions = [...(data.micromarkExtensions ?? []), { disable: { null: UNWANTED } }]
  return (tree: Root, file: { toString(): string }) => visit(tree, String(file), false)
}
