import { inPlainSigns } from '../../common/formulas/inPlainSigns'

/**
 * A formula as a pupil would write it in a line, 2又1/2 or √9; one that would become another one there stays a formula
 * between dollar signs.
 */
export function formulaText(tex: string): string {
  const { text, isCommon } = inPlainSigns(tex)
  return isCommon ? text.replace(/\s+/g, ' ').trim() : `$${tex}$`
}
