import type { ChatMessage } from '../../common/records/conversation'
import { lexicon } from '../../common/text/lexicon'

/** What the last question or the last sentence of a reply waits for: an answer, or, under `open`, whatever the pupil wants to know. */
const find = lexicon<'answer' | 'open'>(`
answer ? ？ 试试 试一 算算 算一算 想想 想一想 慢慢想 慢慢来 别急 不着急 看看 圈出 画出 写出 写写看 写一写 说说 给我听 给我看 告诉我 提示 再读 再算 再背 再检查
open   想问 问我 想看 想听 想先 想聊 想学 想了解 想知道 别的 其他 什么问题 还有问题 哪里不 哪儿不 可以帮 能帮 帮到你 帮助你
open   需要我 要我 再来 再出 练练手 巩固 挑战 想不想 明白吗 明白了 懂吗 懂了 清楚吗 清楚了 清楚一些 是不是没 是不是很
`)
const SENTENCE = /[^。！!？?\n]*\p{L}[^。！!？?\n]*[。！!？?]*/gu
/** A figure may stand below the question. */
const FIGURES = /(?:`{3,}[^`]+`{3,}\s*)+$/
const LONGEST = 160
/** Whoever comes back after this begins anew. */
const PAUSE_MS = 30 * 60_000

/** As much of a reply as tells whether it asks, or is none. */
export const endOfReply = ({ id, role, at, interrupted, text }: ChatMessage): ChatMessage => ({
  id,
  role,
  at,
  interrupted,
  text: String(text ?? '')
    .replace(FIGURES, '')
    .slice(-LONGEST),
})

/** Whether what the pupil says next answers the tutor. */
export function isWaitingForAnswer(reply: ChatMessage | undefined, at = 0): boolean {
  if (reply?.role !== 'ai' || at - (reply.at ?? at) > PAUSE_MS) return false
  const sentences = endOfReply(reply).text.match(SENTENCE) ?? []
  // Praise and advice behind a question don't take it back.
  const question = sentences.findLast((sentence) => /[？?]/.test(sentence))
  return [question ?? '', sentences.at(-1) ?? ''].some((sentence) => {
    const kinds = find(sentence).map(({ kind }) => kind)
    return kinds.includes('answer') && !kinds.includes('open')
  })
}
