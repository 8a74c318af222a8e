import { isRecord } from '../settings/normalize'
import { simplified } from '../text/simplified'
import { unescapeJson } from './backslashes'
import { isClosing, withoutClosing } from './closing'
import { readJson } from './json'

/** What models put around the text that was asked for. */

// Whoever takes the text out of a reply has to know whether it is one.
export { isRefusal } from './refusals'

const POLITE = '(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)[，,。！!～~、\\s]{1,3}'
const PICTURE = '(?:图片|照片|图像|截图)[中里上]?的?'
/**
 * An announcement up to its colon. It has to speak of the request: exercises and texts to recite begin with
 * "下面是小明的答案：" too.
 */
const START = new RegExp(
  `^\\s{0,9}(?:#{1,4}\\s|[>*_]{1,4}\\s?)?(?:` +
    `${POLITE}[^\\n:：。]{0,20}(?:以下|下面|这是|这里|如下|[为帮]你|[为帮]您|我来|我已|${PICTURE})[^\\n:：。]{0,50}|` +
    `(?:以下|下面|这里?)(?:就)?[是为][^\\n:：。]{0,12}(?:${PICTURE}[^\\n:：。]{0,20}|(?:转写|识别|提取|整理好)[^\\n:：。]{0,12}|[为帮][你您][^\\n:：。]{0,20}|(?:正文|全文)(?:内容)?)|` +
    `我(?:来|已经?)?[为帮把将]?[你您]?[^\\n:：。]{0,12}(?:转写|识别|提取|整理)[^\\n:：。]{0,30}|` +
    `这(?:是一)?张?[^\\n:：。]{0,12}(?:印刷|手抄|手写|课本)[^\\n:：。]{0,20}如下|` +
    `(?:根据)?(?:你|您)?(?:提供|上传|发来)?的?${PICTURE}[^\\n:：。]{0,8}(?:内容|文字|正文|全文|原文)(?:转写|识别|提取|整理)?(?:如下|是|为)?|` +
    `(?:转写|识别|提取)(?:后的|出的)?(?:(?:结果|内容|文字|正文)(?:如下|是|为)?|如下)|` +
    `(?:(?:sure|certainly|of course|ok(?:ay)?)[!,.]\\s)?here(?:['’]s| is) the (?:\\w{1,12} )?(?:transcription|(?:text|content)(?: (?:from|of|in) the (?:image|picture|photo))?)\\b[^\\n:a-z]{0,3}` +
    `)[*_]{0,3}[:：][*_]{0,3}[^\\S\\n]{0,9}`,
  'i',
)
/** The same as a heading of its own. */
const TITLE = new RegExp(
  `^[^\\p{L}\\p{N}\\n]{0,6}(?:#{1,4}\\s|\\*\\*)(?:${PICTURE})?(?:(?:内容|文字|正文)?(?:转写|识别|提取)(?:结果|内容|正文)?|(?:输出|整理|最终)(?:结果|内容))[*:：]{0,4}[^\\S\\n]{0,9}\\n`,
  'u',
)
/** Agreement that has a paragraph for itself; in one with more lines, somebody of the text may say it. */
const AGREED =
  /^\s{0,9}(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)(?:[，,]\s?(?:没问题|我明白了|我来.{0,30}|请看.{0,12}|马上.{0,12}))?[。！!~～：:，,]{0,2}[^\S\n]{0,9}(?:\n[^\S\n]{0,9}\n|\n(?=[^\S\n]{0,9}(?:`{3}|-{3}|#{1,4} ))|$)/
/** 好的，我来看看。 */
const ANNOUNCED = new RegExp(
  `^\\s{0,9}${POLITE}(?:让)?我(?:先|来)(?:看看|看一下|概括|总结|归纳|整理|梳理|转写|识别|批改)[^\\n，。！:：]{0,20}[。！~～:：]\\s{0,9}\\n`,
)
/** A line of "____" is there to be filled in. */
const RULE = /^\s{0,9}(?:-{3,9}|\*{3,9})[^\S\n]{0,9}\n/
const LAST_RULE = /\n\s{0,9}(?:-{3,9}|\*{3,9})$/

/** Longer than any announcement. */
const START_MAX = 300

const FENCED = /^(`{3,}|~{3,})[^\S\n]?[\w-]*[^\S\n]*\n?([^]*)$/

/** The content of a text that is one fenced block, also one whose end is missing; else the text itself. */
export function withoutFence(text: string): string {
  const trimmed = text.trim()
  const [, fence = '', inner] = FENCED.exec(trimmed) ?? []
  if (inner === undefined) return trimmed
  const end = inner.indexOf(fence)
  if (end < 0) return inner.trim()
  return inner.slice(end + fence.length).trim() ? trimmed : inner.slice(0, end).trim()
}

const TEXT_KEY = /text|content|result|output|answer|reply|transcri|summary|正文|内容|文字|结果/i

/** Where paragraphs, headings and lists begin in a text that came in one line, as JSON holds it. */
const ESCAPED_BREAKS = /^(?=[^\n]*\\n(?:\\n|#{1,4} |- |\d{1,2}\. ))[^\n]*$/

/** The content of a text that is quoted line by line, or that came as JSON: a text alone or in an object. */
function unpacked(text: string): string {
  if (/^>\s?[^\s\d=<>.-]/.test(text) && !/\n\s{0,9}[^>\s]/.test(text))
    return text.replace(/^[^\S\n]{0,9}> ?/gm, '')
  const ends = text.charAt(0) + text.slice(-1)
  if (ends !== '{}' && ends !== '[]' && ESCAPED_BREAKS.test(text)) return unescapeJson(text)
  if (ends !== '{}' && !(ends === '""' && /\\[n"]/.test(text.slice(1, -1)))) return text
  const json = readJson(ends === '{}' ? text : `{"text":${text}}`)
  const [[key, said] = ['', ''], ...others] = isRecord(json) ? Object.entries(json) : []
  return others.length === 0 && typeof said === 'string' && TEXT_KEY.test(key) ? said : text
}

/** The text that was asked for, without the politeness before and behind it and the fence around it. */
export function withoutWrapping(reply: string): string {
  let text = reply.trim()
  for (let left = 4; left > 0; left--) {
    const before = text
    for (const start of [AGREED, ANNOUNCED, START, TITLE, RULE]) {
      text = text.slice(start.exec(simplified(text.slice(0, START_MAX)))?.[0].length)
    }
    text = unpacked(withoutFence(text))
    text = withoutClosing(text).replace(LAST_RULE, '').trim()
    // Words, then the whole text in one fence, then words again.
    const open = text.indexOf('```')
    if (open > 0 && open < 80 && isClosing(text.slice(0, open).split('\n'))) text = text.slice(open)
    if (text === before) break
  }
  return text
}
