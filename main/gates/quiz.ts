import type { QuizTurnReply, QuizTurnRequest } from '../../common/records/gates'
import type { ModelMessage } from '../../common/records/settings'
import { isRefusal } from '../../common/replies/wrapping'
import { resolveSlot } from '../../common/settings/slots'
import { dataLife } from '../base/dataLife'
import { randomChars } from '../base/ids'
import { inLine } from '../base/inLine'
import { errorText, logLine } from '../base/log'
import { appendQuizQa } from '../conversations/questionFiles'
import { guardDuplicateUserTurns } from '../dialogue/duplicateTurns'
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

const phaseOf = (phase: string): Phase => (Object.hasOwn(MESSAGES, phase) ? (phase as Phase) : 'judge')

function materialOf({ subject, title, content }: QuizTurnRequest): string {
  const lines: [label: string, value: string | undefined][] = [
    ['学科：', subject],
    ['作业：', title],
    ['作业内容原文：\n', content],
  ]
  return lines.flatMap(([label, value]) => (value?.trim() ? label + value.trim() : [])).join('\n')
}

/** One step of the check that stands before an assignment is done. */
export async function quizTurn(request: QuizTurnRequest): Promise<QuizTurnReply> {
  const life = dataLife()
  const settings = requireChatKey()
  const phase = phaseOf(request.phase)
  const answer = (request.answer ?? '').trim()
  if (!answer && phase !== 'ask') throw new Error(EMPTY_MESSAGE)

  const { model, slot } = resolveSlot(settings.models, 'llmFast')
  const material = materialOf(request)
  const messages: ModelMessage[] = [
    system(resolvePrompt(`quiz.${phase}`)),
    ...(material ? [system(material)] : []),
    ...earlierTurns(request.history?.slice(-8)),
    { role: 'user', content: MESSAGES[phase](answer, request.question ?? '') },
  ]
  const started = Date.now()
  const length = (request.content ?? '').trim().length
  logLine(
    'quiz',
    `开始 阶段=${phase} 类型=${request.kind ?? ''} model=${model} 原文=${length}字 答="${answer.slice(0, 24)}"`,
  )
  const client = createLLMClient(settings, '完成测验')
  const sent = guardDuplicateUserTurns(messages, 'quiz:turn')
  const options = { model, maxTokens: phase === 'ask' ? 2048 : 1024, ...thinkingParamsFor(settings, slot) }
  const isJudge = phase === 'judge'
  /** An answer is neither right nor wrong until the teacher has said so, and a refusal is no comment. */
  const isUnsaid = ({ text, mark }: QuizTurnReply) => (isJudge ? !mark : phase !== 'ask' && isRefusal(text))
  const read: typeof readJudgement = isJudge ? readJudgement : readMark
  let result = read(await askBriefly(client, sent, options))
  if (phase !== 'ask' && result.mark !== 'again' && !life.aborted) keepAnswer(request, answer)
  const isInForm = phase !== 'recite' || result.text.includes('匹配')
  if (isUnsaid(result) || result.isContrary || !isInForm)
    result = read(await askBriefly(client, sent, options))
  logLine('quiz', `结束 阶段=${phase} ${seconds(Date.now() - started)}s 判定=${result.mark || '（无）'}`)
  if (isUnsaid(result)) throw new Error(isJudge ? '老师没说清对错' : '老师这次没能点评')
  return { text: result.text, mark: result.mark }
}

/** Keeps the pupil's own words for the review and the report; a full disk must not hold up the quiz. */
function keepAnswer({ assignmentId, block = '' }: QuizTurnRequest, text: string): void {
  if (!assignmentId) return
  const at = Date.now()
  const entry = { id: `q${at.toString(36)}_${randomChars(6)}`, text, at, assignmentId, block }
  inLine('quiz', () => appendQuizQa(entry)).catch((error: unknown) =>
    logLine('quiz', `回答没能记下来：${errorText(error)}`),
  )
}
