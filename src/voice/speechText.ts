/** Turns what was written for the screen into text that reads well aloud. */
import { decodeHtmlEntities } from '../../common/text/entities'
import { replaceElements } from '../../common/text/markup'
import { POWER, raised } from '../../common/text/raised'
import { autoWrapLatex, splitMath } from '../formulas/math'
import { AS_WRITTEN } from './speechColons'
import { readEnglish } from './speechEnglish'
import { formulaInSigns } from './speechFormula'
import { saySentence } from './speechSigns'
import { markBlanks, unifySigns } from './speechUnify'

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

const withoutBlocks = (text: string): string =>
  FENCE_SPEECH_REPLACEMENTS.reduce(
    (plain, [block, pointer]) => plain.replace(block, pointer),
    replaceElements(replaceElements(text, 'script', ' '), 'style', ' '),
  )
    // Beside a formula that is typed plainly, stars would be signs of it: **x^2=16**
    .replace(/\*\*|~~|`/g, '')
    .replace(POWER, (_, above: string) => raised(above))
    .replace(/<u>(?:\s|&nbsp;)*<\/u>/gi, '□')
    .replace(/<br *\/?>/gi, '，')
    .replace(TAG, '')

/** How a word is said stands behind it for the eye: 妈(mā), but not 读作(mā) */
const PINYIN =
  /(?<=\p{Script=Han}(?<![读念][音作成为是]?|[注拼读]音[是为]?))[(（][a-zü]{0,4}[āáǎàēéěèīíǐìōóǒòūúǔùǖǘǚǜ][a-z]{0,3}[)）]/gu
/** apple /ˈæpl/, apple [ˈæpl], bed /bed/ */
const PHONETICS =
  /(?<=[A-Za-z]{2} ?)[/[](?=[^/\n]{0,20}[ˈˌəɪʊʌɒɔːθðʃʒŋɑɜæɡ])[^/\n]{2,24}[/\]]|(?<=[a-z]{2} )\/[a-z]{2,9}\//g

const withoutMarkup = (text: string): string =>
  markBlanks(
    text
      // The last line above the stroke of a written calculation
      .replace(/^[ \t]*([-+]) *(?=[\d. ]+\n[ \t]*[-—─_]{2})/gm, (_, sign) => (sign === '+' ? '加 ' : '减 '))
      .replace(/^[ \t]*([-*_=~—])(?:[ \t]*\1){2,}[ \t]*$/gm, ''),
  )
    .replace(PINYIN, '')
    .replace(PHONETICS, '')
    // [课本](http://…)
    .replace(/!?\[([^[\]\n]*)\]\([^()\n]*\)/g, '$1')
    .replace(/\bhttps?:\/\/[\w./?=&%#:~+@-]+/g, ' 网址 ')
    // > 提示, but not > 3
    .replace(/^[ \t]*>[ \t]?(?![\d=])/gm, '')
    // - 口算, - [x] 口算
    .replace(/^[ \t\u3000]*(?:#+|[-*+•·▪‣◦])[ \t]+(?:\[[ xX]\][ \t])?/gm, '')
    // The cells of a table are parted by pauses, but |a|=|b| has none.
    .replace(/^[ \t]*\|(?!.*[^-\s|]\|[=<>+×-]\|\S).*\|.*\|[ \t]*$/gm, (line) =>
      /[^\s|:-]/.test(line) ? line.replaceAll('|', '，') : '',
    )

const tidy = (text: string): string =>
  text
    .replace(/[₀-₉⁰¹²³⁴-⁹]/g, (digit) => digit.normalize('NFKC'))
    .replaceAll(AS_WRITTEN, ':')
    .replace(/\p{Extended_Pictographic}|[\u{1f3fb}-\u{1f3ff}\u{1f1e6}-\u{1f1ff}]/gu, '')
    .replace(/[\u20e3\u200b-\u200d\u2060\ufeff*#`~_\\{}]/g, '')
    // Between words an unknown sign is a pause: without it "3✦5" would become one number.
    .replace(/\p{S}+/gu, '，')
    // 对吗？？
    .replace(/([，。！？、：；,.!?])(?:\s*\1)+/g, '$1')
    .replace(/[ \t\u00a0]+/g, ' ')
    .replace(/ ?([，。！？、：；“”]) ?/g, '$1')
    .replace(/ ?\n ?/g, '\n')
    .replace(/，?\n+，?/g, '，')
    .replace(/^[，。、！？；：”’」』）】》\s]+/, '')
    .trim()

/** Markup goes first, then signs get one form, and each clause is said by the tables of its tokens and signs. */
export function toSpeechText(text: string | null | undefined): string {
  const plain = withoutBlocks((text ?? '').replace(/[\ue000-\uf8ff\ufe0f]/g, ''))
  const written = splitMath(autoWrapLatex(plain.slice(0, ENOUGH)))
    .map(({ math, text: piece, display }) => {
      if (!math) return piece
      const signs = formulaInSigns(piece)
      return display ? `，${signs}，` : signs
    })
    .join('')
  const lines = readEnglish(unifySigns(decodeHtmlEntities(withoutMarkup(written))))
  const words = tidy(lines.replace(/[^，。；！？\n]+/g, (sentence) => saySentence(sentence)))
  if (!/[\p{L}\p{N}]/u.test(words)) return ''
  const isCut = words.length > LONGEST || plain.length > ENOUGH
  return isCut ? `${words.slice(0, LONGEST)}，后面内容请看屏幕。` : words
}
