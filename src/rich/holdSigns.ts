/**
 * Browsers may break a line on either side of a formula, so that a comma begins the next one or "1、" stands alone.
 * Answers the pieces with each formula and the signs that belong to it wrapped, to be kept on one line; the formula
 * itself may still break. Those that `wrap` leaves alone stay as they are.
 */
export function holdSigns<T>(
  pieces: readonly (string | T)[],
  wrap: (before: string, formula: T, after: string) => T | undefined,
): (string | T)[] {
  const held = [...pieces]
  pieces.forEach((piece, at) => {
    if (typeof piece === 'string') return
    const [left, right] = [held[at - 1], held[at + 1]]
    const before =
      typeof left === 'string' ? /(?:[（(「『“‘《【]|^\s*\d{1,2}[、.．]\s*)$/.exec(left)?.[0] : ''
    const after =
      typeof right === 'string' ? /^[，。、；：？！）」』”’》】,.;:?!)]{1,3}/.exec(right)?.[0] : ''
    const whole = before || after ? wrap(before ?? '', piece, after ?? '') : undefined
    if (!whole) return
    if (before) held[at - 1] = (left as string).slice(0, -before.length)
    if (after) held[at + 1] = (right as string).slice(after.length)
    held[at] = whole
  })
  return held.filter((piece) => piece !== '')
}

function heldElement(before: string, formula: HTMLElement, after: string): HTMLElement | undefined {
  if (formula.classList.contains('mt-math-display')) return undefined
  const held = formula.ownerDocument.createElement('mt-s')
  held.className = 'mt-held'
  held.style.whiteSpace = 'nowrap'
  held.append(before, formula, after)
  return held
}

/** The same in the elements of a map or a page. */
export const holdInPage = (pieces: (HTMLElement | string)[]) => holdSigns(pieces, heldElement)
