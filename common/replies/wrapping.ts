/** What models put around the text that was asked for: a fence, and a sentence before or behind. */
import { simplified } from '../text/simplified'

// Whoever takes the text out of a reply has to know whether it is one.
export { isRefusal } from './refusals'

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

/** 好的！ 好的，我来看看。 好的，以下是要点： */
const AGREES = /^(?:好的|当然可以|当然|没问题)(?:[。！!]$|，我来|.*(?:以下|如下|下面|这是).*[:：]\**$)/
/** 以下是照片中的文字： 转写结果： Exercises speak of their pictures as well: 根据图片回答下面的问题： */
const ANNOUNCES =
  /^(?:以下|下面)是.*(?:照片|图片|转写|识别).*[:：]\**$|(?:(?:照片|图片).*(?:内容|文字|转写|整理)如下|(?:转写|识别)结果)[:：]\**$|^here is .*(?:image|photo|transcri).*:$/i
/** 需要我为你翻译吗？ One line, on what the model did or could do: texts end with Would you like some tea? as well. */
const OFFERS =
  /^(?:-{3,}\s+)?(?:(?:请问|是否|还)*(?:需要|要不要)我[为帮给把再继做]|如需.*告诉我|[^。！：\n]*随时问我|希望(?:这|以上内容)?对[你您]有|以上[^我\n]*(?:照片|图片|全部).*(?:内容|文字|转写)|would you like me to|let me know if you(?: need| have|.d)).*$/i
const SENTENCE = 60

const isOpening = (line: string) => AGREES.test(line) || ANNOUNCES.test(line)

/** The text that was asked for, without a fence around it and a sentence before or behind. */
export function withoutWrapping(reply: string): string {
  let text = withoutFence(reply)
  const [first = ''] = text.split('\n', 1)
  if (first.length < Math.min(SENTENCE, text.length) && isOpening(simplified(first)))
    text = text.slice(first.length)
  const end = text.lastIndexOf('\n\n')
  const last = text.slice(end).trim()
  if (end > 0 && last.length < SENTENCE && OFFERS.test(simplified(last))) text = text.slice(0, end)
  return withoutFence(text)
}
