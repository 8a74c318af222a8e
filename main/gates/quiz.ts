import type { QuizTurnReply, QuizTurnRequest } from '../../common/records/gates'
import { isCare } from '../../common/replies/care'
import { isRefusal } from '../../common/replies/wrapping'
import { resolveSlot } from '../../common/settings/slots'
import { HEARD } from '../../common/text/heard'
import { dataLife } from '../base/dataLife'
import { randomChars } from '../base/ids'
import { inLine } from '../base/inLine'
import { errorText, logLine } from '../base/log'
import { appendQuizQa } from '../conversations/questionFiles'
import { earlierTurns, EMPTY_MESSAGE, system } from '../dialogue/payload'
import { seconds } from '../dialogue/streamed'
import { resolvePrompt } from '../settings/resolvePrompt'
import { requireChatKey } from '../services/chatKey'
import { createLLMClient } from '../services/llmClient'
import { thinkingParamsFor } from '../services/slots'
import { askBriefly } from '../dialogue/attempts'
import { readJudgement, readMark } from './quizMark'

type Phase = 'recite' | 'summarize' | 'ask' | 'judge' | 'wrap'

/** What the pupil's message says in each phase. */
const MESSAGES: Record<Phase, (answer: string, question: string) => string> = {
  recite: (answer) => `学生背的话：\n${answer}`,
  summarize: (answer) => `学生的归纳：\n${answer}`,
  ask: () => '请出题。',
  judge: (answer, question) => `题面：${question}\n学生的回答：${answer}`,
  wrap: (answer) => `学生的小结：\n${answer}`,
}

/** Homework such as 读《昆虫记》第三章 brings no text along. */
const NO_TEXT = '上面只写着要做什么、没有原文的，你就没看过原文（你背得出来的诗文除外）'

/** What the teacher has to know beside the material. */
const NOTES: Record<Phase, string> = {
  recite: `${NO_TEXT}：「匹配度评价」照实说没有原文可比，「背诵内容评价」只说他背得顺不顺。\n${HEARD}`,
  summarize: `${NO_TEXT}：只点评他说到的，不说漏了什么、错了什么。原文里的要点他都说到了，也不说漏；抄的是字词表，没点到的词不算漏。\n${HEARD}`,
  ask: `作业里写明只抄哪一部分的，只考那一部分。${NO_TEXT}：请他说出自己抄了哪些词，或者用抄过的词组词、造句。`,
  judge: `原文里没有答案的题，答得合理就算对。\n${HEARD}`,
  wrap: `除了上面这些，他做的题、写的作文你都没看到。\n${HEARD}`,
}

const phaseOf = (phase: string): Phase => (Object.hasOwn(MESSAGES, phase) ? (phase as Phase) : 'judge')

function materialOf({ subject, title, content }: QuizTurnRequest, note: string): string {
  const lines: [label: string, value: string | undefined][] = [
    ['学科：', subject],
    ['作业：', title],
    ['作业内容原文：\n', content],
  ]
  const known = lines.flatMap(([label, value]) => (value?.trim() ? label + value.trim() : []))
  return known.length ? [...known, `\n【说明】${note}`].join('\n') : ''
}

const HISTORY = 8

/** One step of the check that stands before an assignment is done. */
export async function quizTurn(request: QuizTurnRequest): Promise<QuizTurnReply> {
  const life = dataLife()
  const settings = requireChatKey()
  const phase = phaseOf(request.phase)
  const answer = (request.answer ?? '').trim()
  if (!answer && phase !== 'ask') throw new Error(EMPTY_MESSAGE)

  const { model, slot } = resolveSlot(settings.models, 'llmFast')
  const material = materialOf(request, NOTES[phase])
  const messages = [
    system(resolvePrompt(`quiz.${phase}`)),
    ...(material ? [system(material)] : []),
    ...earlierTurns(request.history?.slice(-HISTORY)),
    { role: 'user' as const, content: MESSAGES[phase](answer, request.question ?? '') },
  ]
  const started = Date.now()
  const length = (request.content ?? '').trim().length
  logLine(
    'quiz',
    `开始 阶段=${phase} 类型=${request.kind ?? ''} model=${model} 原文=${length}字 答="${answer.slice(0, 24)}"`,
  )
  const client = createLLMClient(settings, '完成测验')
  const options = { model, maxTokens: phase === 'ask' ? 2048 : 1024, ...thinkingParamsFor(settings, slot) }
  const isJudge = phase === 'judge'
  /** An answer is neither right nor wrong until the teacher has said so, and a refusal is no comment. */
  const isUnsaid = ({ text, mark }: QuizTurnReply) =>
    !isCare(text) && (isJudge ? !mark : phase !== 'ask' && isRefusal(text))
  const read: typeof readJudgement = isJudge ? readJudgement : readMark
  let result = read(await askBriefly(client, messages, options))
  const isInForm = phase !== 'recite' || result.text.includes('匹配') || isCare(result.text)
  if (isUnsaid(result) || result.isContrary || !isInForm)
    result = read(await askBriefly(client, messages, options))
  const isKept = phase !== 'ask' && result.mark !== 'again' && !isCare(result.text)
  if (isKept && !life.aborted) keepAnswer(request, answer)
  logLine('quiz', `结束 阶段=${phase} ${seconds(Date.now() - started)}s 判定=${result.mark || '（无）'}`)
  if (isUnsaid(result)) throw new Error(isJudge ? '老师没说清对错' : '老师这次没能点评')
  return { text: result.text, mark: result.mark }
}

/**
 * Keeps the pupil's own words for the review and the report, which parents read: not those for which the teacher has put
 * the homework aside. A full disk must not hold up the quiz.
 */
function keepAnswer({ assignmentId, block = '' }: QuizTurnRequest, text: string): void {
  if (!assignmentId) return
  const at = Date.now()
  const entry = { id: `q${at.toString(36)}_${randomChars(6)}`, text, at, assignmentId, block }
  inLine('quiz', () => appendQuizQa(entry)).catch((error: unknown) =>
    logLine('quiz', `回答没能记下来：${errorText(error)}`),
  )
}
