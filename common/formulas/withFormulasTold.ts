import { inPlainSigns } from './inPlainSigns'

/**
 * What stands between the signs of a formula, which are not those of $3 and $5, and any other run of signs, with the
 * blank behind a command.
 */
const SIGNS =
  /\$\$?( ?)([^$]{0,500}[^$\s])\1\$\$?(?!\d)|\\\((.{1,500}?)\\\)|(?:\\(?:[A-Za-z]+ ?|[%{}])|[!-#%-[\]-~])+/g
const IS_FORMULA = /\\|\^[\dA-Za-z({]|[A-Za-z)]_\d/

/** A text with its formulas in plain signs; one that no line can hold stays, or has the other text in its place. */
export const withFormulasTold = (text: string, untold?: string): string =>
  text.replace(SIGNS, (whole: string, _blank?: string, inline?: string, round?: string) => {
    const tex = inline ?? round
    if (!tex && !IS_FORMULA.test(whole)) return whole
    const told = inPlainSigns(tex ?? whole).text.replaceAll(' ', '')
    return told.replaceAll('\u00a0', ' ') || (tex && untold) || whole
  })
