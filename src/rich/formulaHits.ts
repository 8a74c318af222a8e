/**
 * The parts of a fraction hang from invisible boxes that reach over the lines above. A press there would begin its
 * selection in the wrong paragraph.
 */
export const FORMULA_HITS =
  '.katex .vlist>span{pointer-events:none}.katex .vlist>span>:not(.pstrut){pointer-events:auto}'
