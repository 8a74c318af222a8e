/**
 * A weekly report by a model, which no page asks for today: what the parents get is written in
 * src/parent/weeklyReview.ts.
 */
import { WEEKLY_ASK_LINE } from '../../common/parent/weeklyAsk'
import { isCutOff } from '../../common/replies/finish'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { wholeSentences } from '../../common/text/cut'
import { logLine } from '../base/log'
import { runAnalysisOp } from '../operations/ops'
import { WEEKLY_BRIEF_PROMPT } from '../prompts/texts/report'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient, type ChatOptions, type ModelMessage } from '../services/llmClient'
import { throughSleep } from '../services/retry'
import { analysisModel, analysisThinkingParam } from '../services/slots'

const CAPABILITY = '近7天学情周报'
const LIMIT = { timeoutMs: 180_000, timeoutMsg: '周报写得太久，已自动终止；请再试一次' }

/** A few plain paragraphs for the parents, written from the given facts alone. Raises with a sentence. */
export async function askWeeklyBrief(facts: string): Promise<string> {
  const settings = requireChatKey()
  const model = analysisModel(settings)
  const started = Date.now()
  logLine('report', `开始 ${CAPABILITY} model=${model} 事实=${facts.length}字`)
  const client = createLLMClient(settings, CAPABILITY)
  const messages: ModelMessage[] = [
    { role: 'system', content: WEEKLY_BRIEF_PROMPT },
    { role: 'system', content: `近 7 天事实清单（唯一数据来源）：\n${facts}` },
    { role: 'user', content: WEEKLY_ASK_LINE },
  ]
  const ask = async (signal: AbortSignal) => {
    let finish = ''
    const options: ChatOptions = {
      model,
      maxTokens: 2048,
      ...analysisThinkingParam(settings),
      signal,
      onFinish: (reason) => (finish = reason),
    }
    const reply = await throughSleep(() => client.chat(messages, options), { signal })
    const text = withoutWrapping(reply)
    const whole = isCutOff(finish) ? wholeSentences(text) : text
    return isRefusal(whole) ? '' : whole
  }
  const brief = await runAnalysisOp(LIMIT, async (signal) => (await ask(signal)) || ask(signal))
  if (!brief) throw new Error('模型没有返回内容')
  logLine('report', `完成 ${CAPABILITY} ${Date.now() - started}ms ${brief.length}字`)
  return brief
}
