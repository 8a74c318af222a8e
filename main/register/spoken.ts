import type { ParsedAssignmentText } from '../../common/records/assignment'
import { isRecord } from '../../common/settings/normalize'
import { requireChatKey } from '../analysis/chatKey'
import { normalizeAssignmentType, normalizeSubject, UNKNOWN_SUBJECT } from '../analysis/names'
import { runAnalysisOp } from '../analysis/operation'
import { logRetry } from '../analysis/reporting'
import { analysisModel, analysisThinkingParam } from '../analysis/slots'
import { logLine } from '../base/log'
import { resolvePrompt } from '../prompts/resolve'
import { parseJsonLoose } from '../services/json'
import { createLLMClient } from '../services/llmClient'
import { withRetry } from '../services/retry'

/** Turns one spoken sentence into the fields of the registration form, which the pupil then checks. */
export async function parseSpokenAssignment(text: string): Promise<ParsedAssignmentText> {
  const settings = requireChatKey()
  const sentence = String(text ?? '').trim()
  if (!sentence) throw new Error('没听清，再说一遍吧')
  const client = createLLMClient(settings, '口述登记作业')
  const limit = { timeoutMs: 60_000, timeoutMsg: '这句话解析超时了，已自动终止；可以直接手动填表单' }
  return runAnalysisOp(limit, async (signal) => {
    const ask = () =>
      client.chat(
        [
          { role: 'system', content: resolvePrompt('assignment.voiceParse') },
          { role: 'user', content: sentence },
        ],
        {
          model: analysisModel(settings),
          maxTokens: 800,
          ...analysisThinkingParam(settings),
          json: true,
          signal,
        },
      )
    const reply = await withRetry(ask, { attempts: 2, signal, onRetry: logRetry('一句话解析') })
    const fields = parseAssignmentFields(reply, sentence)
    const { subject, type, title } = fields
    logLine('analysis', `一句话解析完成 科目=${subject || '(空)'} 类型=${type} 标题=${title}`)
    return fields
  })
}

/** The fields in the reply. Gaps are filled from the sentence, so that the pupil sees what was heard. */
export function parseAssignmentFields(raw: string, sentence: string): ParsedAssignmentText {
  const reply = parseJsonLoose(raw)
  const given = isRecord(reply) ? reply : {}
  const text = (value: unknown, max: number) =>
    String(value ?? '')
      .trim()
      .slice(0, max)
  const said = text(sentence, Infinity)
  const known = normalizeSubject(given.subject)
  const subject = known === UNKNOWN_SUBJECT ? '' : known
  return {
    subject,
    type: normalizeAssignmentType(given.type),
    title: text(given.title, 40) || (subject && `${subject}作业`) || said.slice(0, 20) || '口述登记的作业',
    description: text(given.description, 120) || (said && `口述：${said.slice(0, 100)}`),
    // Left empty when nothing was said: a guess would pass for the pupil's own words.
    content: text(given.content, 500),
    requirement: text(given.requirement, 200),
  }
}
