/** Turns what was written for the screen into text that reads well aloud. */
import { decodeHtmlEntities } from '../../common/text/entities'
import { replaceElements } from '../../common/text/markup'
import { POWER, raised } from '../../common/text/raised'
import { autoWrapLatex, splitMath } from '../formulas/math'
import { markBlanks } from './speechBlanks'
import { englishSigns, englishToSpeech, isEnglishSentence, isWord } from './speechEnglish'
import { formulaInLine, withoutCommands } from './speechMath'
import { readSigns } from './speechSigns'
import { unifySigns } from './speechTables'
import { NO_WORDS } from './speechUnits'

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

/** A comparison such as "a<b, c>d" is no tag. */
const TAG = /<(?:!|\/?[a-z][\w.-]*(?=[\s/>]))(?:[^<>"\n\u0080-\uffff]|"[^"<>\n]*"){0,79}>/gi

/** A sentence of names and units, such as "AB=5 cm", is no English, and its numbers stay Chinese. */
const ENGLISH_WORD = new RegExp(
  String.raw`(?<![\w=+×÷²³^/\\-])(?!(?:${NO_WORDS})\b)[A-Za-z]?[a-z]{2,}\b(?![=+×÷²³^(])`,
)

const ADDRESS = /(?<!\]\()\bhttps?:\/\/[\w./?=&%#:~+@-]+/g
/** The line below the head of a table. */
const TABLE_RULE = /^[ \t|:-]+$/gm
/** How a character is said stands behind it for the eye; where the reading itself is told it stays. */
const PINYIN =
  /(?<=\p{Script=Han}(?<![读念][音作成为是]?|[注拼读]音[是为]?))[(（](?=[a-zü]{0,4}[āáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ])[a-züāáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ]{1,6}[)）]/gu
const PHONETICS =
  /(?<=[A-Za-z]{2} ?)(?:\/(?=[^/\n]{0,20}[ˈˌəɪʊʌɒɔːθðʃʒŋɑɜæɡ])[^/\n]{3,24}\/|\[(?=[^[\]\s]{0,20}[ˈˌəɪʊʌɒɔːθðʃʒŋɑɜæɡ])[^[\]\s]{2,24}\])/g

const FACE = /[(（]?(?:\^[_o.-]?\^|T_T)[)）]?|[:;]-?[()](?!\w)/g

const withoutBlocks = (text: string): string =>
  FENCE_SPEECH_REPLACEMENTS.reduce(
    (plain, [block, pointer]) => plain.replace(block, pointer),
    replaceElements(replaceElements(text, 'script', ' '), 'style', ' '),
  )
    .replace(POWER, (_, above: string) => raised(above))
    .replace(/<u>(?:\s|&nbsp;)*<\/u>/gi, '□')
    .replace(TAG, '')
    .replace(FACE, '')

const withoutMarkup = (text: string): string =>
  withoutCommands(markBlanks(text))
    .replace(PINYIN, '')
    .replace(PHONETICS, '')
    .replace(/(?<![A-Za-z'])(?:[A-Z]['’]){1,12}(?![A-Za-z'])/g, (points) => points.replace(/['’]/g, '′'))
    .replace(ADDRESS, ' 网址 ')
    .replace(TABLE_RULE, (line) => (line.includes('|') && line.includes('-') ? '' : line))
    .replace(/!?\[([^[\]\n]*)\]\([^()\n]*\)/g, '$1')
    .replace(/^[ \t]*>(?:[ \t]+|(?![\d=]))/gm, '')
    .replace(/^[ \t]*([-*_=~])(?:[ \t]*\1){2,}[ \t]*$/gm, '')
    .replace(/^[ \t\u3000]*[-*+•·▪‣◦][ \t]+(?:\[[ xX]\][ \t])?/gm, '')
    .replace(/([-~_*])\1{2,}/g, '')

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
  text.replace(
    /([A-Za-z]*)(,? ?)□(?= ?([a-z]*)(\p{Script=Han})?)/gu,
    (whole, before: string, space: string, after: string, han?: string) =>
      isWord(after) || (isWord(before) && (after || !han)) ? `${before}${space} blank ` : whole,
  )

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
    const start = HAN.test(text[at - 1] ?? '') ? /^(?: ?\d{1,9})?/.exec(part)![0].length : 0
    const end = HAN.test(text[at + part.length] ?? '')
      ? part.search(/(?: ?\d{1,9}| ?[-+=→])? ?$/)
      : part.length
    const words = englishToSpeech(part.slice(start, end)).replaceAll('□', ' blank ')
    return part.slice(0, start) + (isSentence ? englishSigns(words) : words) + part.slice(end)
  })
}

/** Formulas wait behind signs of their own until the text around them is plain. */
const HELD = 0xe100
const MOST_HELD = 0x1000

export function toSpeechText(text: string | null | undefined): string {
  const formulas: string[] = []
  const open = splitMath(autoWrapLatex(withoutBlocks((text ?? '').replace(/[\ue000-\uf8ff]/g, ''))))
    .map(({ math, text: piece, display }) => {
      if (!math) return piece
      if (formulas.length === MOST_HELD) return ' '
      const held = String.fromCharCode(HELD + formulas.length)
      formulas.push(piece)
      return display ? `，${held}，` : held
    })
    .join('')
  const plain = unifySigns(decodeHtmlEntities(withoutMarkup(open).slice(0, ENOUGH)))
  const written = sayBlanks(readEnglish(plain)).replace(
    /[\ue100-\uf0ff]/g,
    (held) => ` ${formulaInLine(formulas[held.charCodeAt(0) - HELD]!, readSigns)} `,
  )
  const words = tidy(readSigns(written))
  if (!/[\p{L}\p{N}]/u.test(words)) return ''
  return words.length > LONGEST ? `${words.slice(0, LONGEST)}，后面内容请看屏幕。` : words
}
