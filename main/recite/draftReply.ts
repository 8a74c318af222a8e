import { readJson } from '../../common/replies/json'
import { memberOf, rowsWith } from '../../common/replies/members'
import { isRefusal, withoutFence } from '../../common/replies/wrapping'
import { kindsIn, lexicon } from '../../common/text/lexicon'
import type { ReciteAiEditReply } from '../../common/records/recite'

/** As much of a draft as the model sees. */
export const DRAFT_SENT = 12_000

const find = lexicon<'rest' | 'same'>(`
rest  后面 后文 后续 以下 下文 下面 其余 其他 其它 剩下 剩余 余下 前面 上文 中间 后#句 后#段 前#句 前#段 rest remaining
same  不变 没变 没有变 没有变化 未变 相同 同上 同前 同 一样 照 照旧 照抄 按 见 保留 原样 未改动 没有改动 无改动 不改 不用改 不需要改 无需改动 不动 没动 略 下略 后略 省略
same  unchanged omitted same
~     内容 部分 段落 段 文字 诗句 句子 几 第#段 第#句 第#节 都 均 与 和 跟 到 至 原来 原稿 原文 正文 全文 省略号 保持 的 此处 这里 已 the is text
`)

/** 把第一句改成：盼望着。 tells what to do instead of doing it. */
const ORDER = /^[把将][^，。：:\n]{1,12}(?:改成|改为|换成)[：:]/

/** 盼望着……（后面不变）: the model leaves it to the reader to put the rest there. */
function leavesOut(draft: string, before: string): boolean {
  if (draft.length >= before.length) return false
  if (ORDER.test(draft) && !ORDER.test(before)) return true
  const remarks = draft.match(/[（(【[][^（()）【】[\]\n]{1,30}[）)】\]]|(?<=…|\.{3}|\n)[^\n…]{1,30}$/g) ?? []
  const isOne = (text: string) => {
    const kinds = kindsIn(text, find(text))
    const isSaid = / same /.test(kinds) || (/ rest /.test(kinds) && /^[（(【[]/.test(text))
    return !before.includes(text) && isSaid && !/ \? /.test(kinds)
  }
  const ends = (text: string) => /(?:…|\.{3}|。{3})\s*$/.test(text)
  return remarks.some(isOne) || (ends(draft) && !ends(before) && draft.length * 2 < before.length)
}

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
