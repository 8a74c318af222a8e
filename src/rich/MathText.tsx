/*
 * Cuts the text into words and formulas, typesets the formulas, then lets `holdSigns` join signs
 * to the formula they touch.
 */
import { memo, useMemo } from 'react'
import { Formula, Held } from './Formula'
import { holdSigns } from './holdSigns'
import { autoWrapLatex, splitMath } from '../formulas/math'
import { isBeyondMarkdown } from './plainEnough'

/** A short text, such as a question or a knowledge point, with its formulas typeset. */
export const MathText = memo(function MathText({ text }: { text: string }) {
  // A text beyond what the parser should take stays one plain segment, so its formulas show as
  // written.
  const segments = useMemo(
    () => (isBeyondMarkdown(text) ? [{ math: false, text, display: false }] : splitMath(autoWrapLatex(text))),
    [text],
  )
  const pieces = segments.map(({ math, text, display }, index) =>
    math ? <Formula key={index} tex={text} display={display} /> : text,
  )
  // A display formula stands on its own line, so it gets no holder for signs.
  return holdSigns(pieces, (before, formula, after) =>
    formula.props.display ? undefined : (
      <Held key={formula.key}>
        {before}
        {formula}
        {after}
      </Held>
    ),
  )
})
