export interface Typesetter {
  renderToString(tex: string, options: object): string
}

/**
 * Typesets a formula as schools write it: `%`, `#` and `&` are signs, `~` between numbers means "to", and a run of `_`
 * is a blank to be filled in. The source that goes with the result is what was written.
 */
export function typeset(typesetter: Typesetter, written: string, displayMode: boolean): string {
  const blank = (length: number) => `\\underline{\\hspace{${Math.min(Math.max(length / 2, 1), 8)}em}}`
  // Columns are told apart by `&`, and chemists write a triple bond as `#`.
  const hasColumns = /\\begin|matrix|cases/.test(written)
  const isChemistry = written.includes('\\ce')

  /** Whether a `~` is the blank that it is in TeX: behind a comma, before a unit. */
  const isSpace = (at: number) => {
    const after = written.slice(at + 1, at + 9)
    return (
      !/[^\s~,;:，；、={(]/.test(written[at - 1] ?? '') ||
      /^(?:$|[\s~,;:，；、)}]|\\(?:text|mathrm|rm|quad|[,;: ]))/.test(after) ||
      (/[\d})]/.test(written[at - 1]!) && /^[A-Za-z](?!_)/.test(after))
    )
  }
  const source = isChemistry
    ? written
    : written.replace(/~/g, (sign, at: number) => (isSpace(at) ? '\\ ' : sign))
  const inWords = source.replace(/\\(?:text|textrm|textbf|mbox)\s*\{[^{}]*\}/g, (words) =>
    words.replace(/\\[^]|_+|~|\^/g, (sign) => {
      if (sign[0] === '_') return sign.length > 1 ? blank(sign.length) : '\\_'
      return { '~': '～', '^': '\\textasciicircum{}' }[sign] ?? sign
    }),
  )
  const tex = inWords
    .replace(/\\[^]|[%#&~]|_{2,}|_(?=$|[\s+\-*/=<>×÷)}，。、,])/g, (sign) => {
      if (sign[0] === '_') return blank(sign.length)
      if (sign === '~') return isChemistry ? sign : '{\\sim}'
      if (sign.length > 1 || (sign === '&' && hasColumns) || (sign === '#' && isChemistry)) return sign
      return `\\${sign}`
    })
    // 2^10, U_AB and Fe^3+ as they are typed; TeX would move one sign only.
    .replace(
      /(?<!\\(?:int|log)(?:_(?:\w|\{[^{}]{0,20}\}))?)([\^_])(\d{2,}|[-−](?:\d+|[a-z])|\([^(){}]{1,20}\)|(?<=_)[A-Z]{2,})/g,
      (raised, sign, whole) => (isChemistry ? raised : `${sign}{${whole}}`),
    )
    .replace(/(?<=[A-Z][a-z]?(?:_?\d)?)\^(\d[+-])(?=$|\s*[=,)}]|\s+\+)/g, '^{$1}')
    // Above or below the line of a fraction a blank needs some air.
    .replace(
      /\{(\\underline\{\\hspace\{[\d.]+em\}\})\}/g,
      '{\\raisebox{0.4em}{$\\rule{0pt}{0.6em}\\;$1\\;$}}',
    )
    // x^2' has two signs in one place, which TeX refuses, and so has 2^3^2, which is a power of a power.
    .replace(/\^(?:\{[^{}]*\}|\\[A-Za-z]+|[^{}\\\s])(?=')/g, '$&{}')
    .replace(
      /([\^_])(?:\{[^{}]*\}|\\[A-Za-z]+|[^{}\\\s])(?:\1(?:\{[^{}]*\}|\\[A-Za-z]+|[^{}\\\s]))+/g,
      (chain, sign) => {
        const parts = chain.match(/\{[^{}]*\}|\\[A-Za-z]+|[^{}\\\s^_]/g)!
        return parts.map((part) => `${sign}{${part}`).join('') + '}'.repeat(parts.length)
      },
    )

  const escaped = source.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('>', '&gt;')
  return (
    typesetter
      .renderToString(tex, {
        displayMode,
        throwOnError: false,
        errorColor: '#cc0000',
        strict: false,
        trust: false,
      })
      // Where a formula may break though the text around it may not.
      .replaceAll('</span><span class="base">', '</span><wbr style="white-space:normal"><span class="base">')
      .replace(/(<annotation [^>]*>|<span class="katex-error"[^>]*>)[^<]*/, (_, tag: string) => tag + escaped)
  )
}
