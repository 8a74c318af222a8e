/** Names of knowledge points in one text, where a name may hold the signs that stand between names. */

/** Signs in brackets, quotation marks and formulas belong to the name: “的、地、得”的用法. */
const HELD =
  /\$[^$]{1,200}\$|“[^“”]{0,60}”|‘[^‘’]{0,60}’|「[^「」]{0,60}」|『[^『』]{0,60}』|《[^《》]{0,60}》|（[^（）]{0,60}）|\([^()]{0,60}\)/g

/** Splits at the signs that stand outside of brackets and quotation marks. */
function splitNames(text: string, signs: RegExp): string[] {
  const open = text.replace(HELD, (held) => ' '.repeat(held.length))
  const names: string[] = []
  let from = 0
  for (const { 0: sign, index } of open.matchAll(signs)) {
    names.push(text.slice(from, index))
    from = index + sign.length
  }
  return [...names, text.slice(from)].map((name) => name.trim()).filter(Boolean)
}

const COMMAS = /[、，,]/g
const HAN = /\p{Script=Han}/u
/** The + of y=ax²+bx+c belongs to the name's own formula. */
const PLUS = /＋|(?<=[\p{Script=Han}”’」』》）)]\s?)\+(?=\s?[\p{Script=Han}“‘「『《])/gu

const splitSum = (text: string): string[] => splitNames(text, PLUS)
export const isSum = (text: string): boolean => splitSum(text).length > 1

/** Points that are written as a sum, as opposed to a form such as by＋交通工具 and What a/an+形容词+名词. */
export function pointsOfSum(name: string): string[] {
  const points = splitSum(name)
  const isForm = name.includes('＋') ? !points.every((point) => HAN.test(point)) : /[a-z]/i.test(name)
  return isForm ? [name] : points
}

/** The last one follows 和, or all share what follows them: 平均数、中位数和众数, 长、宽、高的关系. */
const isOneName = (pieces: readonly string[]): boolean => {
  const last = pieces.at(-1)!
  return (
    /.[和与及或]./.test(last) ||
    (last.includes('的') && !pieces[0]!.includes('的')) ||
    pieces.every((piece) => piece.length < 3)
  )
}

/**
 * The names in a text whose names are set apart by ； or, against the rule, by commas. What the question combines tells
 * which of the two a comma is: nothing where there is one point only, and undefined where nobody said.
 */
export function pointNames(text: string, combination?: string): string[] {
  const combined = combination === undefined ? undefined : splitSum(combination)
  const names = splitNames(text, /[；;]/g)
  return names.flatMap((name) => {
    const pieces = splitNames(name, COMMAS)
    if (pieces.length < 2 || combined?.length === 0 || combined?.includes(name)) return [name]
    if (pieces.some((piece) => combined?.includes(piece))) return pieces
    return names.length > 1 || isOneName(pieces) ? [name] : pieces
  })
}

/**
 * Gives each name the spelling in which it came first. 100以内 and 100 以内 are one point, and so are H₂O and H2O: what
 * stands between characters and how signs are set changes from one marking to the next.
 */
export function inOneSpelling(): (name: string) => string {
  const first = new Map<string, string>()
  return (name) => {
    const key = name.normalize('NFKC').replace(/\s/g, '')
    if (!first.has(key)) first.set(key, name)
    return first.get(key)!
  }
}
