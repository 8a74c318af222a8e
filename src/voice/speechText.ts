/** Turns what was written for the screen into text that reads well aloud. */
import { decodeHtmlEntities } from '../../common/text/entities'
import { replaceElements } from '../../common/text/markup'
import { markBlanks, markRemainders } from './speechBlanks'
import { englishSigns, englishToSpeech, isEnglishSentence } from './speechEnglish'
import { latexToSpeech } from './speechMath'
import { PHONETICS, PINYIN, powerReading, raised, readSymbols, unifySigns } from './speechSigns'
import { GREEK, OPERATORS } from './speechTables'
import { readTicks } from './speechTicks'

const LONGEST = 600
/** Enough to be read for that, whatever signs and commands it holds. */
const ENOUGH = 4000

const MIND_MAP = '(?:markmap|mindmap|mind-map|mm)'
const WEB_PAGE = '(?:html|htm|html5|xhtml|svg|xml)'
const closed = (language: string) => new RegExp(`\`\`\`[ \\t]*${language}\\b[\\s\\S]*?\`\`\``, 'gi')
const open = (language: string) => new RegExp(`\`\`\`[ \\t]*${language}\\b[\\s\\S]*$`, 'i')

/** Blocks are pointed to, in this order. */
const FENCE_SPEECH_REPLACEMENTS: readonly (readonly [RegExp, string])[] = [
  [closed(MIND_MAP), '，我画了一张知识结构图，请看屏幕，'],
  [closed(WEB_PAGE), '，我生成了一个网页预览，请看屏幕，'],
  [/```[\s\S]*?```/g, '，这段内容较长，请看屏幕，'],
  [open(MIND_MAP), '，我正在画一张知识结构图，请看屏幕，'],
  [open(WEB_PAGE), '，我正在生成一个网页预览，请看屏幕，'],
  [/```[\s\S]*$/, '，后面是一段内容，请看屏幕。'],
]

/**
 * A tag begins with a letter and holds other scripts only between quotation marks: a comparison such as
 * "若 a<b 且 c>d" is no tag.
 */
const TAG = /<[/!a-z](?:[^<>$"\n\u0080-\uffff]|"[^"<>\n]*"){0,79}>/gi

const COMMANDS = [
  '[cdt]?frac',
  'sqrt',
  'text',
  'mathrm',
  'left',
  'ce',
  'dot',
  'vec',
  'over[a-z]+',
  'x[a-z]*(?:arrow|equal)',
  ...Object.keys({ ...OPERATORS, ...GREEK }),
]
const COMMAND = new RegExp(`\\\\(?:${COMMANDS.join('|')})(?![A-Za-z])`)
/** A stretch without Chinese, except between braces. */
const STRETCH = /(?:\{[^{}\n]*\}|[^\n\p{Script=Han}，。！？；：、])+/gu
const BULLET = /^[\s>#*+-]*/

/** Formulas that were written without their dollar signs. */
const readStrayFormulas = (text: string): string =>
  text.replace(STRETCH, (stretch) => {
    if (!COMMAND.test(stretch)) return stretch
    const [bullet] = BULLET.exec(stretch)!
    return `${bullet} ${latexToSpeech(stretch.slice(bullet.length))} `
  })

/** A sentence of names and units, such as "AB=5 cm", is no English, and its numbers stay Chinese. */
const ENGLISH_WORD = /(?<![\w=+×÷²³^/\\-])(?!(?:[cdkm]m|[km]g|ml|min)\b)[A-Za-z]?[a-z]{2,}\b(?![=+×÷²³^(])/

const ADDRESS = /(?<!\]\()\bhttps?:\/\/[\w./?=&%#:~+@-]+/g
/** The line below the head of a table. */
const TABLE_RULE = /^[ \t|:-]+$/gm
function withoutMarkup(text: string): string {
  let plain = replaceElements(replaceElements(text, 'script', ' '), 'style', ' ')
  for (const [block, pointer] of FENCE_SPEECH_REPLACEMENTS) plain = plain.replace(block, pointer)
  plain = readTicks(markRemainders(markBlanks(plain)))
    .replace(PINYIN, '')
    .replace(PHONETICS, '')
    .replace(/(\d)\u0307/g, '\\dot{$1}')
    .replace(/([xyz])[\u0304\u0305]/g, '$1 拔 ')
    .replace(/(?<![A-Za-z'])(?:[A-Z]['’]){1,12}(?![A-Za-z'])/g, (points) => points.replace(/['’]/g, '′'))
    .replace(ADDRESS, ' 网址 ')
    .replace(TABLE_RULE, (line) => (line.includes('|') && line.includes('-') ? '' : line))
    .replace(/!?\[([^[\]\n]*)\]\([^()\n]*\)/g, '$1')
    .replace(/<sup>([\d+\-−n]{1,4})<\/sup>/gi, (_, above: string) => raised(above))
    .replace(TAG, '')
    .replace(/\\\[((?:[^\\]|\\[^[\]]){0,1000})\\\]/g, '$$$$$1$$$$')
    .replace(/\\\(((?:[^\\\n]|\\[^()\n]){0,240})\\\)/g, '$$$1$$')
  plain = unifySigns(decodeHtmlEntities(plain.slice(0, ENOUGH)))
    .replace(/\$\$([\s\S]*?)\$\$/g, (_, tex: string) => `，${latexToSpeech(tex)}，`)
    // Two prices in one sentence are no formula.
    .replace(/\$([^$\n]{1,240}?)\$(?!\d)/g, (_, tex: string) => ` ${latexToSpeech(tex)} `)
  return readStrayFormulas(plain)
    .replace(/\^\{([^{}\n]{1,20})\}/g, (_, exponent: string) => powerReading(exponent))
    .replace(/\\[A-Za-z]+(?=\{)|[{}\\]/g, '')
    .replace(/^[ \t]*>(?:[ \t]+|(?!\d))/gm, '')
    .replace(/^[ \t]*([-*_=~])(?:[ \t]*\1){2,}[ \t]*$/gm, '')
    .replace(/^[ \t]*[-*+•·▪‣◦][ \t]+(?:\[[ xX]\][ \t])?/gm, '')
    .replace(/([-=~_*])\1{2,}/g, '')
}

const tidy = (text: string): string =>
  text
    .replace(/\p{Extended_Pictographic}|[\u{1f3fb}-\u{1f3ff}\u{1f1e6}-\u{1f1ff}]/gu, '')
    .replace(/[\ufe0f\u20e3\u200b-\u200d\ufeff*#`~_]/g, '')
    // Between words an unknown sign is a pause: without it "3✦5" would become one number.
    .replace(
      /(^|[\p{P}\n])?[ \t]?\p{S}[\p{S} \t]*(?=([\p{P}\n]|$)?)/gu,
      (_, before?: string, after?: string) =>
        before === undefined && after === undefined ? '，' : `${before ?? ''} `,
    )
    .replace(/([，。！？、：；,.!?])(?:\s*\1)+/g, '$1')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?([，。！？、：；]) ?/g, '$1')
    .replace(/ ?\n ?/g, '\n')
    .replace(/，?\n+，?/g, '，')
    .replace(/^[，。、！？；：”’」』）】》\s]+/, '')
    .trim()

/** A gap beside a single English word is called in English, too. */
const sayBlanks = (text: string): string =>
  text.replace(/(?<=[A-Za-z][a-z],? ?)□(?! ?\p{Script=Han})|□(?= ?[a-z]{2})/gu, ' blank ')

const HAN = /\p{Script=Han}/u

/**
 * Only the English parts are read in English, so that "第3题：She has 3 cats" has both kinds of numbers and sounds the
 * same however it is cut. What touches Chinese is Chinese.
 */
function readEnglish(text: string): string {
  const isMixed = HAN.test(text)
  return text.replace(/[^\p{Script=Han}，。！？；：、\n]+/gu, (part, at: number) => {
    const isSentence = isEnglishSentence(part)
    if (!ENGLISH_WORD.test(part) || (isMixed && !isSentence)) return part
    const start = HAN.test(text[at - 1] ?? '')
      ? /^(?: ?\d{1,9}(?![\d.]| ?[-+=×÷]))?/.exec(part)![0].length
      : 0
    const end = HAN.test(text[at + part.length] ?? '')
      ? part.search(/(?: ?(?<![\d.]|[-+=×÷] ?)\d{1,9}| ?[-+=→])? ?$/)
      : part.length
    const words = englishToSpeech(part.slice(start, end)).replaceAll('□', ' blank ')
    return part.slice(0, start) + (isSentence ? englishSigns(words) : words) + part.slice(end)
  })
}

export function toSpeechText(text: string | null | undefined): string {
  const words = tidy(readSymbols(sayBlanks(readEnglish(withoutMarkup(text ?? '')))))
  if (!/[\p{L}\p{N}]/u.test(words)) return ''
  return words.length > LONGEST ? `${words.slice(0, LONGEST)}，后面内容请看屏幕。` : words
}
