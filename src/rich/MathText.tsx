import { memo, useMemo } from 'react'
import { Formula } from './Formula'
import { autoWrapLatex, splitMath } from './math'
import { isBeyondMarkdown } from './plainEnough'

/** A short text, such as a question or a knowledge point, with its formulas typeset. */
export const MathText = memo(function MathText({ text }: { text: string }) {
  const segments = useMemo(
    () => (isBeyondMarkdown(text) ? [{ math: false, text, display: false }] : splitMath(autoWrapLatex(text))),
    [text],
  )
  return segments.map((segment, index) =>
    segment.math ? <Formula key={index} tex={segment.text} display={segment.display} /> : segment.text,
  )
})
