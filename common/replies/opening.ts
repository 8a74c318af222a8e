import { kindsIn, lexicon, rules } from '../text/lexicon'
import { simplified } from '../text/simplified'

/** What models say before the text that was asked for. */

const POLITE = '(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)[，,。！!～~、\\s]{1,3}'
const PICTURE = '(?:图片|照片|图像|截图)[中里上]?的?'

/**
 * What an announcement is made of: that it comes `here`, what was `made` of a `page`, and the `text`. Exercises, stories
 * and comments begin with such words, too, but say something else before their colon: 下面是小明的答案.
 */
const find = lexicon(`
here   以下 如下 下面 下方 这是 这就是
made   转写 识别 识别到 识别出 提取 提取到 提取出 整理 整理好 整理出 转录 抄录 誊写 读取 概括 总结 归纳 梳理 写好
text   文字 文本 正文 全文 原文 课文 内容 结果 作业内容 要点
page   图片 照片 图像 截图
~      好的 好呀 好嘞 好 没问题 当然可以 当然 收到 明白 了 我 来 已 已经 为您 为你 帮您 帮你 给您 给你 将 把 按 按照 根据 您 你 提供 上传 发来 发送 呈现 后 到
~      是 就是 为 的 中 里 上 出 完 完成 其中 全部 所有 完整 部分 这 这张 张 该 最终 格式 顺序 排版 印刷 手写 手抄 课本 忽略 批注 请看 请查收
here   here here's
made   transcription transcribed extracted
text   text content
page   image picture photo page
~      sure certainly of course ok okay is are the from in your full complete
`)
const IN_ITS_LINE = rules(`
here … text/made
made … here/text
page … text/made
text … here
^ made $
`)
/** Before a text that goes on in the same line. */
const IN_LINE = rules(`
here … text/made
made … here/text
page … text … here/made
text … here
`)
/** 好的，以下是本周的学习情况： */
const OFFERED = new RegExp(`^${POLITE}.{0,20}(?:以下|下面|这是|这里|如下|[为帮][你您]|我来|我已|${PICTURE})`)

const UP_TO_COLON = new RegExp(
  `^\\s{0,9}(?:#{1,4}\\s|[>*_]{1,4}\\s?)?((?:${POLITE})?[^\\n:：。]{2,80})[*_]{0,3}[:：][*_]{0,3}[^\\S\\n]{0,9}`,
)

function announcement(text: string): string {
  const [whole = '', said = ''] = UP_TO_COLON.exec(text) ?? []
  const isLine = text.charAt(whole.length) === '\n'
  const plain = said.replaceAll('’', "'")
  const kinds = kindsIn(plain, find(plain))
  const isOne =
    (!kinds.includes(' ? ') && (isLine ? IN_ITS_LINE : IN_LINE).some((rule) => rule.test(kinds))) ||
    (isLine && OFFERED.test(plain))
  return isOne ? whole : ''
}

/** The same as a heading of its own. */
const TITLE = new RegExp(
  `^[^\\p{L}\\p{N}\\n]{0,6}(?:#{1,4}\\s|\\*\\*)(?:${PICTURE})?(?:(?:内容|文字|正文)?(?:转写|识别|提取)(?:结果|内容|正文)?|(?:输出|整理|最终)(?:结果|内容))[*:：]{0,4}[^\\S\\n]{0,9}\\n`,
  'u',
)
/** Agreement that has a paragraph for itself; in one with more lines, somebody of the text may say it. */
const AGREED =
  /^\s{0,9}(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)(?:[，,]\s?(?:没问题|我明白了|我来[^。！!：:]{0,30}|请看[^。！!：:]{0,12}|马上[^。！!：:]{0,12}))?[。！!~～：:，,]{0,2}[^\S\n]{0,9}(?:\n[^\S\n]{0,9}\n|\n(?=[^\S\n]{0,9}(?:`{3}|-{3}|#{1,4} ))|$)/
/** 好的，我来看看。 */
const LOOKING = new RegExp(
  `^\\s{0,9}${POLITE}(?:让)?我(?:先|来)(?:看看|看一下|概括|总结|归纳|整理|梳理|转写|识别|批改)[^\\n，。！:：]{0,20}[。！~～:：]\\s{0,9}\\n`,
)

/** Longer than any opening. */
const LONGEST = 300

/** The text without a sentence that a model put above it. */
export function withoutOpening(text: string): string {
  const start = simplified(text.slice(0, LONGEST))
  const openings = [AGREED, LOOKING, TITLE].map((opening) => opening.exec(start)?.[0] ?? '')
  return text.slice(Math.max(...[announcement(start), ...openings].map(({ length }) => length)))
}
