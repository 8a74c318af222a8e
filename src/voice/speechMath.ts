/** Writes formulas in one line of plain signs, as they would stand in running text. */
import katex from 'katex'
import 'katex/contrib/mhchem'
import { decodeHtmlEntities } from '../../common/text/entities'
import { raised } from '../../common/text/raised'
import { typeset } from '../formulas/typeset'
import { part, PART } from './speechParts'
import { FUNCTIONS, unifySigns } from './speechTables'

/** No formula of a school book comes near it; the typesetter needs seconds for what a model in a loop writes. */
const LONGEST = 2000

interface Element {
  name: string
  attributes: string
  children: (Element | string)[]
}

/** The tree of elements that the typesetter writes for screen readers. */
function mathTree(html: string): Element {
  const root: Element = { name: 'mrow', attributes: '', children: [] }
  const open = [root]
  for (const [, end, name, attributes = '', text] of html.matchAll(/<(\/?)(\w+)([^>]*)>|([^<]+)/g)) {
    const parent = open.at(-1)!
    if (text) parent.children.push(decodeHtmlEntities(text))
    else if (end) open.pop()
    else {
      const element = { name: name!, attributes, children: [] }
      parent.children.push(element)
      if (!attributes.endsWith('/')) open.push(element)
    }
  }
  return root
}

const lowered = (index: string) => index.replace(/\d/g, (digit) => '₀₁₂₃₄₅₆₇₈₉'[Number(digit)]!)

const isBlank = (line = '') => !line.trim()
const ARROW = /^\s*[=→⟶]\s*$/

/** What stands above a letter is said before or behind it. */
const ACCENTS: Readonly<Record<string, (letters: string) => string>> = {
  '⃗': (letters) => `向量 ${letters}`,
  '→': (letters) => `向量 ${letters}`,
  '⌢': (letters) => `弧 ${letters}`,
  '^': (letters) => (/^[A-Z]{2}$/.test(letters) ? `弧 ${letters}` : letters),
  ˉ: (letter) => `${letter} 拔`,
  '‾': (letters) => (/^[a-z]$/.test(letters) ? `${letters} 拔` : letters),
}

type Read = (line: string) => string

/** An element gets its children as lines, and `read` to say one of them by itself. */
type Write = (children: string[], read: Read, attributes: string) => string

const all: Write = (children) => children.join('').replace(/[(（]\s*[)）]|_+/g, '□')

const index: Write = ([base = '', below = ''], read) => {
  if (base.includes('对数')) return part('log', read(below))
  if (base.includes('极限')) return part('sign', `极限 ${read(below.replace('→', part('sign', '趋近于')))}，`)
  if (/^[\d\s]*$/.test(below)) return base + lowered(below.trim())
  return part(/^[a-z]$/.test(base) ? 'letter' : 'name', read(base) + read(below))
}

const power: Write = ([base = '', above = ''], read) => {
  const exponent = above.trim()
  if (!exponent) return base
  if (/^[°′]+$/.test(exponent)) return base + exponent.replace('′′', '″')
  if (/^(?:[-−]?\d+|n|\d*[+−-])$/.test(exponent)) return base + raised(exponent)
  return base + part('power', `的 ${read(exponent.replace(/^\((.*)\)$/, '$1'))} 次方`)
}

const between: Write = ([base = '', below = '', above = ''], read, attributes) => {
  const sign = base.trim()
  // ²³⁵₉₂U
  if (!sign) return `${above} ${below} `
  if (ARROW.test(sign)) return over([base, `${above} ${below}`], read, attributes)
  if (/^[∑∏∫]$/.test(sign)) return part('sign', `${read(sign)} 从 ${read(below)} 到 ${read(above)}，`)
  if (/^[CA]$/.test(sign)) {
    return part('whole', `${sign === 'C' ? '组合数' : '排列数'} ${sign} ${read(below)} 取 ${read(above)}`)
  }
  return power([index([base, below], read, attributes), above], read, attributes)
}

const over: Write = ([base = '', above = ''], read) => {
  if (ARROW.test(base)) {
    if (isBlank(above)) return '⟶'
    if (above.trim() === '∥') return part('sign', '平行且等于')
    const condition = above.replace(/[△Δ]/, '加热')
    return /[\p{Script=Han}A-Z]/u.test(condition) ? part('sign', `在 ${read(condition)} 的条件下生成`) : base
  }
  const accent = above.trim()
  if (accent === '˙') return `${base}\u0307`
  return Object.hasOwn(ACCENTS, accent) ? part('letter', ACCENTS[accent]!(read(base))) : base
}

const ELEMENTS: Readonly<Record<string, Write>> = {
  mphantom: () => '',
  mspace: () => ' ',
  annotation: () => '',
  mi: (children) => {
    const name = children.join('')
    return Object.hasOwn(FUNCTIONS, name) ? part('letter', FUNCTIONS[name]!) : name
  },
  mo: (children, _, attributes) => {
    const sign = children.join('')
    if (sign === '!') return part('power', '的阶乘')
    // The brace of a system of equations
    return sign === '{' && attributes.includes('fence') ? '' : sign
  },
  mtext: (children) =>
    children
      .join('')
      .replace(/\\[A-Za-z]+/g, '，')
      // Upright it is a unit, as with a blank before it.
      .replace(/^[mgtshLNJWV]$/, ' $&'),
  mfrac: ([above = '', below = ''], read, attributes) =>
    attributes.includes('linethickness')
      ? `${above}，${below}`
      : part('whole', `${read(below)} 分之 ${read(above)}`),
  msqrt: (children, read) => part('whole', `根号下 ${read(children.join(''))}`),
  mroot: ([of = '', degree = ''], read) => part('whole', `${read(degree)} 次根号下 ${read(of)}`),
  msub: index,
  msup: power,
  msubsup: between,
  munderover: between,
  munder: ([base = '', below = ''], read, attributes) => {
    if (attributes.includes('accentunder')) return isBlank(base) ? '□' : base
    return index([base, below], read, attributes)
  },
  mover: over,
  menclose: (children) => (isBlank(children.join('')) ? '□' : children.join('')),
  mtr: (children) =>
    children
      .filter((cell) => !isBlank(cell))
      .join('，')
      .replace(/，(?=\s*[=<>≤≥≈])/g, ''),
  mtable: (children) => children.join('，'),
}

/** Without the marks that only tell where a sign belongs. */
const plainSigns = (text: string) =>
  unifySigns(text.replace(/\s?[\u2061-\u2064]/g, '').normalize('NFC')).replace(/\s/g, ' ')

function write({ name, attributes, children }: Element, read: Read): string {
  const lines = children.map((child) => (typeof child === 'string' ? plainSigns(child) : write(child, read)))
  return (ELEMENTS[name] ?? all)(lines, read, attributes)
}

const LOGARITHM = new RegExp(
  String.raw`\ue000log:([^\ue001]*)\ue001\s*(\([^()]*\)|[\d.]+|[A-Za-z]|${PART})?`,
  'g',
)

/** What the typesetter refuses is read as text. */
export const withoutCommands = (tex: string): string =>
  tex.replace(/\\(?:begin|end)\s*\{[^{}]*\}|\\[A-Za-z]{2,}/g, ' ').replace(/[{}\\]/g, '')

/** A formula as running text, in which fractions, roots and the like are parts that were read by themselves. */
export function formulaInLine(tex: string, read: Read): string {
  if (tex.length > LONGEST) return withoutCommands(tex)
  const typesetter = {
    renderToString: (source: string, options: object) =>
      katex.renderToString(source, { ...options, output: 'mathml' }),
  }
  try {
    const html = typeset(typesetter, tex, false)
    if (html.includes('katex-error')) return withoutCommands(tex)
    return write(mathTree(html), read).replace(LOGARITHM, (_, base: string, of = '') =>
      part('whole', `以 ${base} 为底 ${read(of)} 的对数`),
    )
  } catch {
    return withoutCommands(tex)
  }
}
