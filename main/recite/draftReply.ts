import { readJson } from '../../common/replies/json'
import { memberOf, rowsWith } from '../../common/replies/members'
import { isRefusal, withoutFence } from '../../common/replies/wrapping'
import type { ReciteAiEditReply } from '../../common/records/recite'

/** As much of a draft as the model sees. */
export const DRAFT_SENT = 12_000

/** （其余不变）, ……（下略） or 后面不变 on a line of its own: the 积不变 of a law is part of the text. */
const REMARK = /(?:不变|同上|照旧|原样|略|同原文|其余内容)[）)]|^(?:其余|后面).{0,6}不变/gm
/** An ellipsis that ends a line, and the words before it. */
const ELLIPSIS = /(.{0,10}?)\P{L}{0,9}(?:…|\.{3})[^\p{L}\n]{0,9}$/gmu

/** Whether the model leaves it to the reader to put the rest of the old draft there. Other texts end in … as well. */
const leavesOut = (draft: string, before: string): boolean =>
  draft.length < before.length &&
  [REMARK, ELLIPSIS].some((rest) =>
    [...draft.matchAll(rest)].some(([end, kept = '']) => before.includes(kept) && !before.includes(end)),
  )

/**
 * Reads the new draft from the editor's reply. Nothing that the pupil wrote or said gets lost: the part that the
 * model never saw follows its text, and without a usable text the old draft stays.
 */
export function parseReciteAiEdit(raw: string, fallback: string, seed: string): ReciteAiEditReply {
  const [found = {}] = rowsWith(readJson(raw), 'text')
  const [text, reply] = [memberOf(found, 'text'), memberOf(found, 'reply')]
  const given = Array.isArray(text) ? text.map(String).join('\n') : text
  const draft = typeof given === 'string' && given.trim().startsWith('```') ? withoutFence(given) : given
  if (typeof draft === 'string' && draft.trim() && !isRefusal(draft) && !leavesOut(draft, fallback)) {
    return {
      text: draft + fallback.slice(DRAFT_SENT),
      reply: (typeof reply === 'string' && reply.trim()) || '按你说的整理好了。',
    }
  }
  return fallback
    ? { text: fallback, reply: '这句没改成，稿子保持原样，可以再说一遍要怎么改。' }
    : { text: seed, reply: '先把你说的这句记下来了，接着说就行。' }
}
