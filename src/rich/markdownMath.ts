/**
 * Brings formulas through the Markdown parser untouched: each waits behind a mark that means nothing in Markdown, so
 * that a bar inside it can't end a table cell, an underscore can't begin italics, and a price is no formula.
 */
import type { Element, ElementContent, Root } from 'hast'
import { holdSigns } from './holdSigns'
import { CODE_PATTERN, MATH_SEGMENT_PATTERN } from '../formulas/math'
import { guardBlocks } from './guardBlocks'

const OPEN = '\ue000'
const CLOSE = '\ue001'
/**
 * Stands between bold markers and punctuation, without which **“引用”**的 isn't read as bold, and before signs that
 * are no markup.
 */
const JOIN = '\ue002'
export const MARKS = /[\ue000-\ue002]/g
const KEPT = /\ue000(\d+)\ue001/

/**
 * Code, backslashes with their sign, formulas, and addresses with Chinese text right behind them, which would become
 * part of the link.
 */
const PIECES = new RegExp(
  String.raw`${CODE_PATTERN}|\\[^]|${MATH_SEGMENT_PATTERN}` +
    String.raw`|(?<![(<\["'=\w])https?:\/\/[\x21-\x3b\x3d\x3f-\x7e]{1,2000}(?=[^\x00-\x7f])`,
  'gm',
)

interface KeptFormula {
  source: string
  tex: string
  display: boolean
}

/** Formulas that run over several quoted lines carry the quote's marks. */
const withoutQuoteMarks = (tex: string) => tex.replace(/\n[ \t]*>[ \t]?/g, '\n')

export function keepFormulas(text: string): { source: string; formulas: KeptFormula[] } {
  const formulas: KeptFormula[] = []
  const clean = text.replace(MARKS, '')
  const keep = (piece: string, ...rest: unknown[]) => {
    if (piece.startsWith('http')) return `<${piece}>`
    // A backslash is shown unless it stands before a sign that means something in Markdown.
    if (/^\\[(),/:;'"?<=%&@^]/.test(piece)) return `\\${JOIN}${piece[1]}`
    if (!piece.startsWith('$')) return piece
    const display = piece.startsWith('$$')
    const tex = display ? piece.slice(2, -2) : piece.slice(1, -1)
    const at = rest.find((argument) => typeof argument === 'number')!
    const quoted = tex.includes('\n') && /^\s*>/.test(clean.slice(clean.lastIndexOf('\n', at) + 1, at))
    formulas.push({ source: piece, tex: quoted ? withoutQuoteMarks(tex) : tex, display })
    return `${OPEN}${formulas.length - 1}${CLOSE}`
  }
  const source = clean
    .replace(PIECES, keep)
    .replace(/\*\*(?=[^\s*])([^\n]*?[^\s*])\*\*(?!\*)/g, `**${JOIN}$1${JOIN}**`)
  return { source: guardBlocks(source, JOIN), formulas }
}

/** Blanks in a row, such as those between brackets for an answer, would be drawn as one. */
const withBlanks = (text: string) =>
  text.replace(/ {2,}/g, (blanks) => `${'\u00a0'.repeat(blanks.length - 1)} `)

/** Puts the formulas into the parsed text as `span` elements with the data that `Formula` needs. */
export function placeFormulas(formulas: KeptFormula[]) {
  const restore = (text: string) =>
    text
      .replace(new RegExp(KEPT, 'g'), (_, index: string) => formulas[Number(index)]!.source)
      .replace(MARKS, '')

  const span = (properties: Element['properties'], ...children: ElementContent[]): ElementContent => ({
    type: 'element',
    tagName: 'span',
    properties,
    children,
  })
  const word = (value: string): ElementContent => ({ type: 'text', value })

  const place = (text: string): ElementContent[] => {
    const pieces = text.split(KEPT).map((piece, index) => {
      if (index % 2 === 0) return withBlanks(piece.replace(MARKS, ''))
      const { tex, display } = formulas[Number(piece)]!
      return span({ title: tex, hidden: display })
    })
    return holdSigns(pieces, (before, formula, after) =>
      isDisplay(formula) ? undefined : span({}, word(before), formula, word(after)),
    ).map((piece) => (typeof piece === 'string' ? word(piece) : piece))
  }

  const isDisplay = (node?: ElementContent) =>
    node?.type === 'element' && node.tagName === 'span' && node.properties.hidden === true

  const visit = (parent: Root | Element, code: boolean) => {
    const children = (parent.children as ElementContent[]).flatMap((node): ElementContent[] => {
      if (node.type === 'text') return code ? [{ ...node, value: restore(node.value) }] : place(node.value)
      if (node.type === 'element') {
        for (const [name, value] of Object.entries(node.properties)) {
          if (typeof value === 'string') node.properties[name] = restore(decodeMarks(value))
        }
        visit(node, code || node.tagName === 'code')
      }
      return [node]
    })
    // A display formula stands on lines of its own already.
    parent.children = children.filter((node, index) => {
      const isBreak = node.type === 'element' && node.tagName === 'br'
      return !isBreak || !(isDisplay(children[index - 1]) || isDisplay(children[index + 2]))
    })
  }
  return () => (tree: Root) => visit(tree, false)
}

/** Addresses arrive with everything that isn't ASCII as percent signs. */
const decodeMarks = (address: string) =>
  address.replace(/%EE%80%8([0-2])/gi, (_, last: string) => String.fromCharCode(0xe000 + Number(last)))
