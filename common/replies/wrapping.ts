/** What models put around the text that was asked for, and what they say when they give none. */

const POLITE = '(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)[，,。！!～~、\\s]{1,3}'
const PICTURE = '(?:图片|照片|图像|截图)[中里上]?的?'
/**
 * An announcement up to its colon. It has to speak of the request: exercises and texts to recite begin with
 * "下面是小明的答案：" too.
 */
const START = new RegExp(
  `^\\s{0,9}(?:[#>*_]{1,4}\\s?)?(?:` +
    `${POLITE}[^\\n:：。]{0,20}(?:以下|下面|这是|这里|如下|[为帮]你|[为帮]您|我来|我已|${PICTURE})[^\\n:：。]{0,50}|` +
    `(?:以下|下面|这里?)(?:就)?[是为][^\\n:：。]{0,12}(?:${PICTURE}[^\\n:：。]{0,20}|(?:转写|识别|提取)[^\\n:：。]{0,12}|[为帮][你您][^\\n:：。]{0,20}|(?:正文|全文)(?:内容)?)|` +
    `(?:根据)?(?:你|您)?(?:提供|上传|发来)?的?${PICTURE}[^\\n:：。]{0,8}(?:内容|文字|正文|全文|原文)(?:转写|识别|提取|整理)?(?:如下|是|为)?|` +
    `(?:转写|识别|提取)(?:后的|出的)?(?:结果|内容|文字|正文)?(?:如下|是|为)?` +
    `)[*_]{0,3}[:：][*_]{0,3}[^\\S\\n]{0,9}`,
)
/** Agreement that has a line for itself. */
const AGREED =
  /^\s{0,9}(?:好的|好呀|好嘞|没问题|当然可以|当然|收到|明白了?)(?:[，,]\s?(?:没问题|我明白了|我来.{0,20}|请看.{0,12}|马上.{0,12}))?[。！!~～：:，,]{0,2}[^\S\n]{0,9}(?:\n|$)/
const RULE = /^\s{0,9}(?:-{3,9}|\*{3,9}|_{3,9})[^\S\n]{0,9}\n/
const END =
  /^[（(*_]{0,3}(?:希望.{0,30}(?:帮|有用|满意)|(?:如果?|若)(?:你?还?有|需要?|你?需要?|要).{0,50}(?:告诉我|随时|联系|说一声|问我|提出|补充|继续|请说)|以上(?:就是|是|为|内容).{0,40}(?:内容|文字|结果|正文|全文))/

const FENCED = /^`{3,}[\w-]*[^\S\n]*\n?([^]*)$/

/** The content of a text that is one fenced block, also one whose end is missing; else the text itself. */
export function withoutFence(text: string): string {
  const trimmed = text.trim()
  const inner = FENCED.exec(trimmed)?.[1]
  if (inner === undefined) return trimmed
  const end = inner.indexOf('```')
  if (end < 0) return inner.trim()
  return /[^`\s]/.test(inner.slice(end)) ? trimmed : inner.slice(0, end).trim()
}

/** The text that was asked for, without the politeness before and behind it and the fence around it. */
export function withoutWrapping(reply: string): string {
  let text = reply.trim()
  for (let left = 4; left > 0; left--) {
    const before = text
    text = withoutFence(text.replace(AGREED, '').replace(START, '').replace(RULE, ''))
    const last = text.lastIndexOf('\n') + 1
    if (last > 0 && END.test(text.slice(last, last + 200).trim())) text = text.slice(0, last).trim()
    // Words, then the whole text in one fence, then words again.
    const open = text.indexOf('```')
    if (open > 0 && open < 80 && END.test(text.slice(0, open))) text = text.slice(open)
    if (text === before) break
  }
  return text
}

const CANNOT = '(?:无法|不能|没法|没有办法|看不到|看不清|没有看到|未能|没能|没有收到|不支持|不方便)'
/** A pupil may have written an apology himself; a model's speaks of the picture or of its work. */
const REQUEST =
  '(?:图|照片|截图|文字|内容|识别|查看|读取|看到|看清|处理|访问|打开|提供|帮|完成|协助|回答|满足|辨认|转写|概括|总结|判断|确定|给出|生成|批改)'
const REFUSAL = new RegExp(
  `^\\s{0,9}(?:(?:(?:很|非常|十分)?(?:抱歉|遗憾)|对不起|不好意思|作为.{0,12}(?:模型|助手))[^\\n]{0,50}${CANNOT}[^\\n]{0,12}${REQUEST}|` +
    `(?:我|目前|[您你]?上传的|这张|该)[^\\n]{0,16}(?:无法|不能|没法|看不到|没有收到)(?:直接)?${REQUEST}|` +
    `(?:i['’]?m sorry|sorry, (?:but )?i|i (?:can['’]?t|cannot|am unable))\\b)`,
  'i',
)

/** Whether a short reply only says that the model can't or won't. */
export const isRefusal = (reply: string): boolean => reply.length < 300 && REFUSAL.test(reply)
