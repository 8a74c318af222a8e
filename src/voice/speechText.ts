/** Turns what was written for the screen into text that reads well aloud. */
import { replaceElements } from '../../common/text/markup'
import { englishToSpeech, isEnglishHeavy } from './speechEnglish'
import { latexToSpeech, readSymbols } from './speechMath'

const LONGEST = 600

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

const STRAY_COMMAND = new RegExp(
  `\\\\(?:${(
    'frac dfrac tfrac sqrt times div cdot angle parallel perp degree circ pm leq geq neq approx equiv sim cong infty sum prod ' +
    'int lim log ln sin cos tan alpha beta gamma theta pi lambda omega Delta text mathrm left right begin end quad qquad ldots cdots'
  ).replaceAll(' ', '|')})(?![A-Za-z])`,
  'g',
)

/** A sentence of names and units, such as "AB=5 cm", is no English, and its numbers stay Chinese. */
const ENGLISH_WORD = /\b(?!(?:[cdkm]m|[km]g|ml|min)\b)[A-Za-z]?[a-z]{2,}\b/

function withoutMarkup(text: string): string {
  let plain = replaceElements(replaceElements(text, 'script', ' '), 'style', ' ')
  for (const [block, pointer] of FENCE_SPEECH_REPLACEMENTS) plain = plain.replace(block, pointer)
  return plain
    .replace(/!?\[([^[\]\n]*)\]\([^()\n]*\)/g, '$1')
    .replace(TAG, '')
    .replace(/\$\$([\s\S]*?)\$\$/g, (_, tex: string) => `，${latexToSpeech(tex)}，`)
    .replace(/\$([^$\n]{1,240}?)\$/g, (_, tex: string) => ` ${latexToSpeech(tex)} `)
    .replace(STRAY_COMMAND, ' ')
    .replace(/[{}\\]/g, '')
    .replace(/^[ \t]*>[ \t]?/gm, '')
    .replace(/^[ \t]*([-*_=~])(?:[ \t]*\1){2,}[ \t]*$/gm, '')
    .replace(/^[ \t]*[-*+•·▪‣◦][ \t]+/gm, '')
    .replace(/[-=~_*]{3,}/g, '')
}

const tidy = (text: string): string =>
  text
    .replace(/\p{S}|\p{Extended_Pictographic}|[\u{1f3fb}-\u{1f3ff}\u{1f1e6}-\u{1f1ff}]/gu, '')
    .replace(/[\ufe0f\u20e3\u200b-\u200d\ufeff*#`~_]/g, '')
    .replace(/([，。！？、：；,.!?])(?:\s*\1)+/g, '$1')
    .replace(/[ \t]+/g, ' ')
    .replace(/ ?\n ?/g, '\n')
    .replace(/，?\n+，?/g, '，')
    .replace(/^[，。、\s]+/, '')
    .trim()

export function toSpeechText(text: string | null | undefined): string {
  const plain = withoutMarkup(text ?? '')
  const english = isEnglishHeavy(plain) && ENGLISH_WORD.test(plain)
  const words = tidy(readSymbols(english ? englishToSpeech(plain) : plain))
  return words.length > LONGEST ? `${words.slice(0, LONGEST)}，后面内容请看屏幕。` : words
}
