/*
 * Joins the knowledge maps of a period into one through a single question to the chat model. The
 * sources are picked and cut to size, the reply is streamed while its length goes to the asking
 * page, and the map found in it is checked before anything is written. The store is read twice,
 * before the question and after the reply, because entries can change in between. The only write
 * is the last step, so an error before it leaves the store untouched.
 */
import {
  buildMergeInput,
  mergedEntry,
  parseMergeOutput,
  pickMergeSources,
  readMergeOptions,
} from '../../common/knowledge/knowledgeCore'
import type { KbMergeOptions, KbMergeResult } from '../../common/records/study'
import { FILTERED, isCutOff } from '../../common/replies/finish'
import { whenFree } from '../base/busy'
import { dataLife } from '../base/dataLife'
import { errorText, logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { seconds } from '../dialogue/streamed'
import { runAnalysisOp } from '../operations/ops'
import { standsInPrompt } from '../prompts/ownExample'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { throughSleep } from '../services/retry'
import { analysisModel, analysisThinkingParam } from '../services/slots'
import { resolvePrompt } from '../settings/resolvePrompt'
import { loadKb, upsertKb } from '../store/knowledge'

const MAX_TOKENS = 8192
const LIMIT = { timeoutMs: 300_000, timeoutMsg: '知识汇聚超过 5 分钟仍未完成，已自动终止' }
const NO_SOURCES = '这段时间还没有可合并的知识图谱'

const log = (text: string) => logLine('kb', text)

/** Lets the model join the maps of a period into one, and stores it. Whatever fails leaves all maps as they were. */
export async function mergeKnowledge(
  asker: Asker,
  reqId: string,
  options: KbMergeOptions,
): Promise<KbMergeResult> {
  // Taken before the first wait, so that the check ahead of the write covers the whole time in
  // between.
  const life = dataLife()
  const settings = requireChatKey()
  const { subject, from, to } = readMergeOptions(options)
  // The order matters: the question falls back on the first and last source for its dates, so the
  // oldest must come first.
  const sources = pickMergeSources(await whenFree(loadKb), { subject, from, to })
  if (!sources.length) throw new Error(NO_SOURCES)
  const { text, used, dropped } = buildMergeInput(sources)
  const question = [
    // The prompt tells the model to find subject and period in the first line.
    `这是【${subject || '全部学科'}】在 ${from || sources[0]!.period} ~ ${to || sources.at(-1)!.period} 这段时间里的知识图谱。`,
    text,
    ...(dropped.length ? [`（更早的 ${dropped.length} 份内容已省略）`] : []),
  ].join('\n\n')

  const model = analysisModel(settings)
  log(
    `汇聚开始 model=${model} 学科=${subject || '全部'} 份数=${used.length} 输入=${text.length}字 省略=${dropped.length}`,
  )
  const started = Date.now()
  let characters = 0
  let finish = ''
  let reply: string
  try {
    // All attempts run inside this one operation and share its signal, so a stop by request id
    // ends the retries too.
    reply = await runAnalysisOp({ ...LIMIT, reqId }, (signal) => {
      const write = () => {
        // Each attempt writes its reply from the start. Without the reset, a retry after 300
        // characters would go on counting from 300.
        characters = 0
        return createLLMClient(settings, '知识图谱汇聚').chat(
          [
            { role: 'system', content: resolvePrompt('kb.merge') },
            { role: 'user', content: question },
          ],
          {
            model,
            ...analysisThinkingParam(settings),
            maxTokens: MAX_TOKENS,
            signal,
            onDelta: (piece) => {
              characters += piece.length
              asker.send('kb:merge-progress', reqId, characters)
            },
            // Kept for the check after the reply, as a reply that was cut off still arrives as
            // ordinary text.
            onFinish: (reason) => (finish = reason),
          },
        )
      }
      return throughSleep(write, { signal })
    })
  } catch (error) {
    log(`汇聚失败 ${Date.now() - started}ms 字数=${characters} err=${errorText(error).slice(0, 160)}`)
    throw error
  }

  const found = parseMergeOutput(reply)
  // A map that already stands in the prompt is the model repeating it, not a result, and counts as
  // no map.
  const map = found && standsInPrompt(found, resolvePrompt('kb.merge')) ? null : found
  // A map that breaks off would look like the whole week and hide what is missing.
  if (map && isCutOff(finish)) {
    log(`汇聚产出被截断（finish=${finish}，${reply.length}字），未落盘`)
    const why = finish === FILTERED ? '大模型服务拦下了后面的内容' : '内容太多'
    throw new Error(`${why}，这张总图没能写完，所以没有保存。请先选一个学科，再合成它的总图`)
  }
  if (!map) {
    log(`汇聚产出不是有效图谱（${reply.length}字），未落盘`)
    throw new Error('模型这次没有给出有效的知识图谱，请重试')
  }
  // The request may have taken minutes, so the first reading can be out of date.
  const stored = await whenFree(loadKb)
  // Homework that was deleted meanwhile is no source any more.
  const left = used.filter(({ id }) => stored.some((entry) => entry.id === id))
  if (!left.length) throw new Error(NO_SOURCES)
  const merged = mergedEntry(options, left, map, Date.now())
  // A merge that replaces an earlier one under the same id keeps the time at which that one was
  // first made.
  const createdAt = stored.find(({ id }) => id === merged.id)?.createdAt ?? merged.createdAt
  life.throwIfAborted()
  const entry = await upsertKb({ ...merged, createdAt })
  log(
    `汇聚完成 ${seconds(Date.now() - started)}s 图谱=${map.length}字 来源=${left.length}份 省略=${dropped.length}`,
  )
  // The count is of sources that still exist: if two were sent and one was deleted meanwhile, it
  // is 1.
  return { entry, used: left.length, dropped: dropped.length }
}
