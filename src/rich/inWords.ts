import { autoWrapLatex, splitMath } from '../formulas/math'
import { formulaText } from '../selection/formulaText'
import { toSpeechText } from '../voice/speechText'

/** A text where no formula can be typeset: as it would be written in a line, or as it is said. */
export const inWords = (text: string): string =>
  splitMath(autoWrapLatex(text))
    .map(({ math, text: piece }) => {
      if (!math) return piece
      const written = formulaText(piece)
      return written.startsWith('$') ? toSpeechText(written) : written
    })
    .join('')
