import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import type { ParsedAssignmentText } from '../../common/records/assignment'
import { memberOf, rowsWith, type MemberName } from '../../common/replies/members'
import { readJson } from '../../common/replies/json'
import { askInBackground } from '../analysis/backgroundAsk'
import { normalizeAssignmentType, subjectOfWork } from '../analysis/names'
import { logLine } from '../base/log'
import { requireChatKey } from '../services/chatKey'

/** The text may say 练习册第25页 where he has said 数学练习册第二十五页, and a homework that he was to register later. */
const SAID_NOTE =
  '上面是按学生说的话整理好的作业，只登记这些；他说过、上面却没有的，是另一份作业，不算在内。上面没写明的科目和类型，从他的原话里看；前后说法不同时，以后说的为准。原话：'

/**
 * Turns homework that was said, typed or pasted into the fields of the registration form, which the pupil then checks.
 * `said` are the words by which a text was written for him.
 */
export async function parseSpokenAssignment(text: string, said?: string): Promise<ParsedAssignmentText> {
  const settings = requireChatKey()
  const sentence = String(text ?? '').trim()
  if (!sentence) throw new Error('没听清，再说一遍吧')
  const ask = () =>
    askInBackground(settings, {
      capability: '口述登记作业',
      prompt: 'assignment.voiceParse',
      input: said ? `${sentence}\n\n${SAID_NOTE}\n${said}` : sentence,
      maxTokens: 800,
      json: true,
      unthinking: true,
      limit: { timeoutMs: 60_000, timeoutMsg: '这句话解析超时了，已自动终止；可以直接手动填表单' },
      step: '一句话解析',
    })
  let reply = await ask()
  // Without any fields the form still gets what was heard.
  if (!fieldsIn(reply)) reply = await ask().catch(() => reply)
  const fields = parseAssignmentFields(reply, sentence, settings.subjects)
  const { subject, type, title } = fields
  logLine('analysis', `一句话解析完成 科目=${subject || '(空)'} 类型=${type} 标题=${title}`)
  return fields
}

const NOTHING_SAID = /^[（(]?(?:无|暂无|没有|未提及|未说明|未提到|没说|null|none|n\/a)[）)]?[。.]?$/i

/** A model that gives a row to each homework all the same means the first one first. */
const fieldsIn = (reply: string) => rowsWith(readJson(reply), 'subject', 'title')[0]

/** The fields in the reply. Gaps are filled from the sentence, so that the pupil sees what was heard. */
export function parseAssignmentFields(
  raw: string,
  sentence: string,
  subjects?: readonly string[],
): ParsedAssignmentText {
  const fields = fieldsIn(raw) ?? {}
  const text = (value: unknown, max: number) => {
    const words = String(value ?? '').trim()
    return NOTHING_SAID.test(words) ? '' : words.slice(0, max)
  }
  const given = (name: MemberName, max: number) => text(memberOf(fields, name), max)
  const said = text(sentence, Infinity)
  const known = subjectOfWork(memberOf(fields, 'subject'), given('title', 40), subjects)
  const subject = known === UNKNOWN_SUBJECT ? '' : known
  return {
    subject,
    type: normalizeAssignmentType(memberOf(fields, 'type')),
    title: given('title', 40) || (subject && `${subject}作业`) || said.slice(0, 20) || '口述登记的作业',
    description: given('description', 120) || (said && `口述：${said.slice(0, 100)}`),
    // Left empty when nothing was said: a guess would pass for the pupil's own words.
    content: given('content', 500),
    requirement: given('requirement', 200),
  }
}
