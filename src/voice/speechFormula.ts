/** Reads formulas, once they stand in one line: x=(-b±√(b²-4ac))/(2a). */
import { inPlainSigns } from '../../common/formulas/inPlainSigns'
import { sayClause } from './speechClause'
import type { Hold } from './speechHeld'
import { saySigns } from './speechSigns'
import { markBlanks, unifySigns } from './speechUnify'
import { sayUnits } from './speechUnits'

/** Vectors and arcs have a sign above their letters, and are called before them. */
const ABOVE: readonly (readonly [RegExp, string])[] = [
  [/\\(?:vec|overrightarrow)(?![A-Za-z])/g, '向量 '],
  [/\\overline(?=\s*\{\s*[a-z]\s*\})/g, '\\bar'],
  [/\\(?:widehat|overset\s*\{\\frown\})/g, '弧 '],
  [/(?<=\\ce\{[^}]*) v(?=[\s}])/g, ' \\downarrow'],
]

/** What no line can hold is read without the commands that aren't known. */
function inLine(written: string): string {
  const tex = ABOVE.reduce((plain, [command, name]) => plain.replace(command, name), written)
  const isKnown = (command: string) => inPlainSigns(`${command}{1}{1}`).text !== ''
  return (
    inPlainSigns(tex).text ||
    inPlainSigns(tex.replace(/\\[A-Za-z]+/g, (command) => (isKnown(command) ? command : ' '))).text ||
    tex.replace(/\\[A-Za-z]+|[{}\\]/g, ' ')
  )
}

const GROUP = String.raw`\((?:[^()]|\((?:[^()]|\([^()]*\))*\))*\)`
const PART = String.raw`((?:${GROUP}|(?!又)[\w.√π°²³₀-₉\u0370-\u03ff\p{Co}\p{Script=Han}])+)`
const FRACTION = new RegExp(`${PART}/${PART}`, 'gu')
const POWER = new RegExp(String.raw`\^(${GROUP}|-?\w+)`, 'g')
const ROOT = new RegExp(`([³⁴-⁹ⁿ]?)√(${GROUP})?`, 'g')
/** ∑_(i=1)^n */
const LIMITS = new RegExp(String.raw`([∑∏∫])_?(${GROUP}|[\w₀-₉])\^(${GROUP}|\w)`, 'g')

/** In a formula a stroke is a fraction and a colon a ratio. */
function sayLine(line: string, hold: Hold): string {
  const say = (part: string) => sayLine(/^\(.*\)$/.test(part) ? part.slice(1, -1) : part, hold)
  const flat = sayUnits(line, hold)
    .replace(/(?<=\d) (?=\p{Co})/gu, '')
    .replace(LIMITS, (_, sign: string, from: string, to: string) =>
      hold(`${saySigns(sign)}从 ${say(from)} 到 ${say(to)}，`),
    )
    .replace(ROOT, (_, degree: string, of = '') => hold(` ${degree && `${degree} 次`}根号下 ${say(of)}`))
    .replace(POWER, (_, above: string) => hold(`的 ${say(above)} 次方`))
    .replace(FRACTION, (_, above: string, below: string) => hold(` ${say(below)} 分之 ${say(above)} `))
    // C₅²
    .replace(/\b([CA])([₀-₉]+)([²³⁴-⁹])(?![⁺⁻])/g, '$1 $2 $3 ')
    .replace(/[-–]/g, '−')
    .replace(/[:：]/g, '∶')
    .replaceAll('·', '⋅')
    .replaceAll("'", '′')
  return sayClause(flat, hold, true)
}

export const sayFormula = (tex: string, hold: Hold): string =>
  sayLine(unifySigns(markBlanks(inLine(tex))), hold)
