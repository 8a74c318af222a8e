import type { ReciteAiEditReply, ReciteAiEditRequest } from '../../common/records/recite'
import { askInBackground } from '../analysis/backgroundAsk'
import { errorText, logLine } from '../base/log'
import { whyNoKey } from '../services/chatKey'
import { getSettings } from '../settings/store'
import { DRAFT_SENT, parseReciteAiEdit } from './draftReply'
import { parseReciteCores } from './reciteCores'

const MAX_PARAGRAPHS = 60
const TIMEOUT_MS = 90_000

/** It goes with the lines, since a prompt that a family has edited doesn't have it. */
const LINES_NOTE =
  'paragraphs 是学生贴来的整份作业，可能混着不用背的段：布置作业的话、提醒、发消息的人名和日期，单独一句「背诵《山行》」也算。不用背的段，cores 写空数组 []，位置留着，别的规则都不管它。同一段里，布置的话后面就写着原文的（「背诵《静夜思》：床前明月光……」），这一段要背。课文自己的标题、作者、称呼、结尾和署名都要背；拿不准的，当作要背。'

/**
 * One core word per clause of every paragraph that is not blank, and an empty list for one that isn't learnt. No lists
 * at all when none could be had.
 */
export async function reciteCores(list: string[]): Promise<string[][]> {
  const paragraphs = (Array.isArray(list) ? list : [])
    .map((text) => String(text ?? '').trim())
    .filter(Boolean)
    .slice(0, MAX_PARAGRAPHS)
  const settings = getSettings()
  if (paragraphs.length === 0 || !settings.llmApiKey) return []
  try {
    const reply = await askInBackground(settings, {
      capability: '背诵核心词',
      prompt: 'recite.cores',
      input: JSON.stringify({ paragraphs, note: LINES_NOTE }),
      maxTokens: 1200 + 160 * paragraphs.length,
      json: true,
      limit: { timeoutMs: TIMEOUT_MS, timeoutMsg: '挑核心词超时了，已用本地词顶上；不影响背诵' },
      step: '核心词',
    })
    const cores = parseReciteCores(reply, paragraphs.length)
    logLine('analysis', `核心词完成 ${cores.length} 段 / ${cores.flat().filter(Boolean).length} 个词`)
    return cores
  } catch (error) {
    logLine('analysis', `核心词降级为本地兜底：${errorText(error).slice(0, 160)}`)
    return []
  }
}

/** What the model can't see, and what follows from it. */
const notesFor = (registers: boolean) => `下面几条优先于别的规则：
- instruction 是语音识别出来的：听错的字按意思改过来，语气词和跟作业无关的话不写进 text。
- 你看不到学生的课本。要背、要抄的生字、单词和课文，他只说了在哪里（「抄写第三课生字」「背 Unit 3 单词」「背课文第二段」），内容没念出来、text 里也没有，就绝不编：text ${registers ? '只写他说的这份作业' : '原样返回'}，他刚说出来时，reply 请他拍下那一页（照着它才好练），是课文的，说出篇名也行；以后不再提。要做的练习写明哪几页、哪几题就够了，不用拍。
- 他要再加一首诗或一段课文时，原来的全部留着，新的接在后面。${registers ? ONE_AT_A_TIME : ''}`

const ONE_AT_A_TIME = `
- 他在登记作业，text 是还没提交的这一份：他接着补充，就并成通顺的话；他说完了或者要提交时，text 原样返回，reply 请他自己点「提交登记」。
- 一次登记一份。同一科同一类的算一份，例如两首古诗、练习册的两页。
- text 里已有一份，他只是接着说起别的科目或别的种类的作业（没说「不对」「换成」「放一起」）：text 原样返回，reply 请他先提交这一份，再登记那一份。
- text 空着，他一句话说了好几份：text 只写第一份，reply 说清写了哪一份，请他提交以后再登记下一份。`

const EARLIER_NOTE = `
- earlier 是这份稿子改短以前的样子。学生要把删掉的内容加回来、恢复成原来那样时，从 earlier 里一字不差地取，绝不凭记忆写；别的时候不用管它。`

/** Changes the draft by one spoken instruction; whatever fails, the pupil's words come back. */
export async function reciteAiEdit(request: ReciteAiEditRequest): Promise<ReciteAiEditReply> {
  const draft = String(request.text ?? '')
  const instruction = String(request.instruction ?? '').trim()
  const seed = draft || instruction
  if (!instruction) return { text: seed, reply: '没听清要怎么改，再说一遍就行。' }
  const settings = getSettings()
  if (!settings.llmApiKey) {
    return { text: seed, reply: whyNoKey('llm', '还没配置大模型 API Key，先在设置里填好再来改。') }
  }

  const history = (Array.isArray(request.history) ? request.history : []).slice(-6)
  const earlier = (Array.isArray(request.earlier) ? request.earlier : [])
    .slice(0, 2)
    .map((version) => String(version ?? '').slice(0, DRAFT_SENT))
  try {
    const reply = await askInBackground(settings, {
      capability: 'AI 帮我编辑',
      prompt: 'recite.aiEdit',
      input: JSON.stringify({
        text: draft.slice(0, DRAFT_SENT),
        instruction: instruction.slice(0, 600),
        history: history.map(({ role, text }) => ({
          role: role === 'assistant' ? 'assistant' : 'user',
          text: String(text ?? '').slice(0, 400),
        })),
        ...(earlier.length > 0 && { earlier }),
        note: notesFor(request.registers === true) + (earlier.length > 0 ? EARLIER_NOTE : ''),
      }),
      maxTokens: 12_000,
      json: true,
      limit: { timeoutMs: TIMEOUT_MS, timeoutMsg: '整理背诵内容超时了，稿子保持原样' },
      step: 'AI 编辑',
    })
    const result = parseReciteAiEdit(reply, draft, instruction)
    logLine('analysis', `AI 编辑完成：${draft.length} → ${result.text.length} 字`)
    return result
  } catch (error) {
    const why = errorText(error).slice(0, 160)
    logLine('analysis', `AI 编辑降级（稿子原样）：${why}`)
    return draft
      ? { text: draft, reply: '这句没改成，稿子没动。可以再说一遍要怎么改。', error: why }
      : { text: instruction, reply: '这次没连上模型，先把你说的这句记下来了，接着说就行。', error: why }
  }
}
