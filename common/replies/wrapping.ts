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

/** 好的！ 好的，我来看看。 */
const AGREES = /^(?:好的|当然|没问题)/
const ONLY_AGREES = /^(?:好的|当然可以|没问题)(?:[。！!]?$|，我来)/
/** 以下是照片中的文字： Whoever wrote the text himself doesn't speak of what was done with a photo. */
const ANNOUNCES = /(?:以下|如下|下面|这是|结果|here is).*[:：]\**$/i
const OF_PHOTOS = /照片|图片|转写|识别|transcri|image/i
/** 需要我为你翻译吗？ */
const OFFERS =
  /^(?:-{3,}\s+)?(?:(?:还|是否)?需要我|要不要我|请问还|如需|希望(?:以上内容)?对[你您]有|would you like|let me know|[^。！]*随时问我|以上[^。！]*(?:照片|图片|全部))/i
const SENTENCE = 60

const isOpening = (line: string) =>
  ONLY_AGREES.test(line) || (ANNOUNCES.test(line) && (AGREES.test(line) || OF_PHOTOS.test(line)))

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
