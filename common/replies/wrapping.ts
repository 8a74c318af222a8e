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

const AGREES = '(?:好的|当然可以|当然|没问题)'
/** 好的，以下是照片中的文字： 好的，我来看看。 Who wrote the text himself doesn't speak of photos and of what he has put in order. */
const OPENING = new RegExp(
  `^(?:${AGREES}[。！!]\\s*\\n\\s*\\n|${AGREES}，我来[^\\n]{0,20}\\n|` +
    `(?=${AGREES}|.*(?:照片|图片|转写|识别|transcri|image))[^\\n]{0,40}(?:以下|如下|下面|这是|结果|here is)[^\\n]{0,20}[:：]\\**\\n)`,
  'i',
)
/** A paragraph of its own: 需要我为你翻译吗？ */
const CLOSING = new RegExp(
  '\\n\\s*\\n(?:-{3,}\\s*\\n)?(?:(?:还|是否)?需要我|要不要我|请问还|如需|希望(?:以上内容)?对[你您]有|would you like|let me know|' +
    '[^\\n。]*随时问我|以上[^\\n。]*(?:照片|图片|全部))[^\\n。]{0,60}[。！]?$',
  'i',
)

/** The text that was asked for, without a fence around it and a sentence before or behind. */
export function withoutWrapping(reply: string): string {
  const text = reply.trim()
  const start = OPENING.exec(simplified(text.slice(0, 200)))?.[0].length ?? 0
  const end = CLOSING.exec(simplified(text.slice(-200)))?.[0].length ?? 0
  return withoutFence(text.slice(start, text.length - end))
}
