/** What reports give as the right answer, in one form however they write it: 24, 24 平方米 and 8×3=24 are the same. */

export interface Result {
  kind: 'open' | 'mark' | 'letter' | 'number' | 'words'
  /** Without its explanation, its unit and its working. */
  value: string
}

const UNSURE = /^(?:本题)?存疑/
const OPEN = /^(?:答案|本题)?(?:不唯一|略$|合理即可|言之有理)/
const YES = /^(?:是的?|对的?|正确|√|t(?:rue)?)(?![\p{L}\p{N}])/iu
const NO = /^(?:不是|否|不对|错误?的?|不正确|×|f(?:alse)?)(?![\p{L}\p{N}])/iu
/** With the words of the option behind them or without. */
const LETTERS = /^(?:答案)?[是为选:]{0,2}[「(]?([A-H](?:[、,]?[A-H]){0,5})(?=$|[.。、:,;)」\p{Script=Han}])/u
const FRACTION = /\\[dt]?frac\{([^{}]{1,20})\}\{([^{}]{1,20})\}/g
const UNIT =
  '(?:[cdmk]?m|[mk]?g|m?[lL]|min|[hsNJWVA]|Hz|k?Pa|°C?)(?:[23]|/[a-z]{1,3}3?)?(?![A-Za-z])|\\p{Script=Han}{1,5}(?:/\\p{Script=Han}{1,4})?'
const AMOUNT = new RegExp(`(\\d)\\s?(?:${UNIT})`, 'gu')
const NUMBER = /(?<![\d\p{L})])-?\d+(?:\.\d+)?(?:[/:]\d+)?|[√π<>≤≥]/gu

/** With one sign for each meaning: what is typed as a minus or a tick differs, and −5 isn't 5. */
const withPlainSigns = (text: string): string =>
  text
    .normalize('NFKC')
    .replace(/[\u2212\u2013]/g, '-')
    .replaceAll('\u2044', '/')
    .replace(/[✓✔☑]\uFE0F?/g, '√')
    .replace(/[✗✘❌]\uFE0F?/g, '×')
    .replace(FRACTION, '$1/$2')

/** Without the signs that one report sets and the next one doesn't. */
export const plain = (text: string): string =>
  withPlainSigns(text)
    .replace(/[^\p{L}\p{N}+\-×÷=<>√./:%]|[.:]$/gu, '')
    .toLowerCase()

/** Nothing where the report names none, or isn't sure of its own. */
export function resultOf(given: string): Result | undefined {
  const text = withPlainSigns(given)
    .replace(/[\s$]+/g, ' ')
    .trim()
  const value = plain(text)
  if (!value || UNSURE.test(value)) return undefined
  if (OPEN.test(value)) return { kind: 'open', value: '' }
  if (YES.test(text)) return { kind: 'mark', value: '√' }
  if (NO.test(text)) return { kind: 'mark', value: '×' }
  const letters = LETTERS.exec(text.replace(/\s/g, ''))?.[1]
  if (letters) return { kind: 'letter', value: letters.replace(/[、,]/g, '') }
  const found = text
    .split(/[,;、。]/)
    .map((part) => part.slice(part.search(/[^=≈]*$/)))
    .join(' ')
    .replace(AMOUNT, '$1 ')
  const numbers = found.match(NUMBER) ?? []
  const others = found.replace(NUMBER, '').replace(/[^\p{L}]/gu, '')
  const isNumber = numbers.length > 0 && /^\p{Script=Han}{0,4}$/u.test(others)
  return isNumber ? { kind: 'number', value: numbers.join(' ') } : { kind: 'words', value }
}
