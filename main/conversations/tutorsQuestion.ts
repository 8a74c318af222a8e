import type { ChatMessage } from '../../common/records/conversation'
import { lexicon } from '../../common/text/lexicon'

/** What the end of a reply waits for: an answer, or, under `open`, whatever the pupil wants to know. */
const find = lexicon<'answer' | 'open'>(`
answer ? ？ 试试 试一试 算算 算一算 想想 想一想 写写看 写一写 说说看 告诉我 给我看
open   想问 问我 别的 其他 什么问题 还有问题 哪里不 哪儿不 帮你 帮到你 帮助你 想聊 想学 想了解 想知道
`)
const END = 60
/** Whoever comes back after this begins anew. */
const PAUSE_MS = 30 * 60_000

/** As much of a reply as tells whether it asks. */
export const endOfReply = ({ id, role, at, text }: ChatMessage): ChatMessage => ({
  id,
  role,
  at,
  text: String(text ?? '').slice(-END),
})

/** Whether what the pupil says next answers the tutor. */
export function isWaitingForAnswer(reply: ChatMessage | undefined, at = 0): boolean {
  if (reply?.role !== 'ai' || at - (reply.at ?? at) > PAUSE_MS) return false
  const end = find(endOfReply(reply).text).map(({ kind }) => kind)
  return end.includes('answer') && !end.includes('open')
}
