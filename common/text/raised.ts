const RAISED: Readonly<Record<string, string>> = {
  ...Object.fromEntries([...'⁰¹²³⁴⁵⁶⁷⁸⁹'].map((raised, digit) => [digit, raised])),
  '+': '⁺',
  '-': '⁻',
  '−': '⁻',
  n: 'ⁿ',
}
/** Without its tags 10<sup>5</sup> would be 105. */
export const POWER = /<sup>([\d+\-−n]{1,4})<\/sup>/gi
/** x<sup>2</sup> as x² */
export const raised = (exponent: string): string => exponent.replace(/./g, (char) => RAISED[char] ?? char)

/** H<sub>2</sub>O as H₂O, and F<sub>浮</sub> as the formula F_{浮} */
export const withLowered = (text: string): string =>
  text.replace(/<sub>(?:(\d{1,3})|([^<>{}]{1,9}))<\/sub>/gi, (_, digits?: string, below?: string) =>
    digits ? digits.replace(/./g, (digit) => '₀₁₂₃₄₅₆₇₈₉'[Number(digit)]!) : `_{${below}}`,
  )
