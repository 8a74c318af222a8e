/**
 * A formula as a pupil would write it in a line, 2又1/2 or √9; one that would become another one there stays a formula
 * between dollar signs. Page frames run it from its source, so it reaches nothing outside itself.
 */
export function formulaText(tex: string): string {
  const whole = `$${tex}$`
  const isOperand = (text: string) => /^(?:[\d.]+|[a-z]|_{2,})$/.test(text)
  const GAP = '\u00a0'
  /** What stands right before and behind a piece. A blank means nothing in a formula, unless it was asked for. */
  const around = (text: string, at: number, piece: string) => ({
    before: text.slice(0, at).replace(/ {1,9}$/, ''),
    after: text.slice(at + piece.length).replace(/^ +/, ''),
  })

  const signs = tex
    .replace(/\\underline\s*\{(?:\\(?:q?quad|hspace\s*\{[^{}]*\}|[ ,;:!])|[\s~])*\}/g, '____')
    .replace(/\\([%#&_])/g, '$1')
    .replace(/\{\\sim\}|\\sim(?![A-Za-z])\s?/g, '~')
    .replace(/\\(?:mathrm|text|textrm)\s*\{([^{}\\]*)\}/g, (_, words: string) => words.replaceAll(' ', GAP))
    .replace(/\\ce\s*\{([\w()+= ]*)\}/g, (_, species: string) => species.replaceAll(' ', GAP))
    .replace(/\^(?:\{([23])\}|([23])(?!\d))/g, (_, group?: string, digit?: string) =>
      (group ?? digit) === '2' ? '²' : '³',
    )
    .replace(/\\pi(?![A-Za-z])\s?/g, 'π')
    .replace(/\\times(?![A-Za-z])/g, '×')
    .replace(/\\approx(?![A-Za-z])/g, '≈')
    .replace(/\\circ(?![A-Za-z])/g, '°')
    .replace(/\^\{?°\}?/g, '°')
    .replace(/\\[ ,;]/g, GAP)

  // √2·3 would be the root of 23.
  const roots = signs.replace(
    /\\sqrt\s*(?:\{([\d.]+|[a-z])\}|(\d))/g,
    (root, group: string | undefined, digit: string | undefined, at: number) =>
      /^[\dA-Za-z.²³π^]/.test(around(signs, at, root).after) ? root : `√${group ?? digit}`,
  )
  const plain = roots.replace(
    /\\[dt]?frac\s*(?:\{([^{}]*)\}\s*\{([^{}]*)\}|(\d)\s*(\d))/g,
    (fraction, top = '', bottom = '', digitAbove: string, digitBelow: string, at: number) => {
      const above = digitAbove ?? top.trim()
      const below = digitBelow ?? bottom.trim()
      const { before, after } = around(roots, at, fraction)
      if (!isOperand(above) || !isOperand(below) || /^[\dA-Za-z([{}^²³√π°'!/|\\]/.test(after)) return fraction
      const [, earlier = '', number] = /^([^]*?)(\d+)$/.exec(before.slice(-20)) ?? []
      if (number) {
        const isProper = /^\d+$/.test(above) && /^\d+$/.test(below) && Number(above) < Number(below)
        return isProper && !/[\w.)\]}^²³√π/]$/.test(earlier) ? `又${above}/${below}` : fraction
      }
      return /[\w.)\]{}^²³√π°/|]$/.test(before) ? fraction : `${above}/${below}`
    },
  )
  return /[\\{}^]|(?<!_)_(?!_)/.test(plain)
    ? whole
    : plain
        .replace(/(?<!\s)\s+(?=又)/g, '')
        .replace(/\s+/g, ' ')
        .trim()
}
