import { inPlainSigns } from '../../common/formulas/inPlainSigns'

/**
 * A formula as a pupil would write it in a line, 2又1/2 or √9; one that would become another one there stays a formula
 * between dollar signs. Page frames run it from its source and hand it that of the reader.
 */
export function formulaText(tex: string, read = inPlainSigns): string {
  const { text, isCommon } = read(tex)
  return isCommon ? text.replace(/\s+/g, ' ').trim() : `$${tex}$`
}
