import { homeworkOf } from '../../common/assignment/homeworkOf'
import { ownWords } from '../../common/assignment/reflection'
import { NOT_ACCEPTED } from '../../common/names'
import { PHOTO_ONLY, type ChatMessage, type QaEntry } from '../../common/records/conversation'
import { isCare } from '../../common/replies/care'
import { whileUnchanged } from '../base/unchanged'
import { listAllKbSessions } from './boardSessions'
import { conversationPath, listConversationDates } from './days'
import { loadLegacyConversation } from './legacy'
import { chatPath } from './mainChat'
import { loadCompanionQa, loadQuizQa } from './questionFiles'
import { reportPath } from './reportSession'
import { peekSession, unlessUnreadable } from './sessionFile'
import { isWaitingForAnswer } from './tutorsQuestion'

interface Dialogue {
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
}

/** A question as it stands in a dialogue; its key tells it from others, wherever it was copied to. */
interface Question extends Pick<QaEntry, 'id' | 'text' | 'at' | 'withImage' | 'answers' | 'refused'> {
  key: string
}

type Source = Pick<QaEntry, 'kind' | 'assignmentId' | 'block'>

/** Of days that have passed, none is read a second time. */
const questionsIn = whileUnchanged(async (file) => questionsOf(await peekSession(file)))

const readable = <T>(read: () => T | Promise<T>) =>
  unlessUnreadable(read, '[store] 台账：会话读取失败（其余来源照常列出）：')

/**
 * Every question that the pupil asked anywhere, unsorted; the first source of a question wins. One file after the other,
 * since a school year has hundreds.
 */
export async function buildQaLog(): Promise<QaEntry[]> {
  const log = new QuestionList()
  const files = [chatPath(), ...((await readable(listConversationDates)) ?? []).map(conversationPath)]
  for (const file of files) log.addAll(await readable(() => questionsIn(file)), { kind: 'chat' })
  log.addAll(await readable(() => questionsOf(loadLegacyConversation())), { kind: 'chat' })
  log.addAll(await readable(() => questionsIn(reportPath())), { kind: 'report' })
  await addAboutHomework(log)
  return log.rows
}

/** The questions about these assignments, without reading all the dialogues that are about none. */
export async function questionsAbout(assignmentIds: readonly string[]): Promise<QaEntry[]> {
  const log = new QuestionList()
  await addAboutHomework(log, (id) => assignmentIds.includes(id))
  return log.rows
}

async function addAboutHomework(
  log: QuestionList,
  isWanted = (_assignmentId: string) => true,
): Promise<void> {
  for (const { id, text, at, assignmentId, withImage } of (await readable(loadCompanionQa)) ?? []) {
    if (!isWanted(assignmentId)) continue
    log.add(`w:i:${id}`, { id, text, at, kind: 'workbench', assignmentId, withImage })
  }
  for (const { id, text, at, assignmentId, block } of (await readable(loadQuizQa)) ?? []) {
    if (isWanted(assignmentId)) log.add(`q:i:${id}`, { id, text, at, kind: 'quiz', assignmentId, block })
  }
  for (const session of await listAllKbSessions(isWanted)) {
    const { assignmentId, block } = session
    log.addAll(questionsOf(session), { kind: 'kb', assignmentId: homeworkOf(assignmentId), block })
  }
}

/** In a call he tells it in pieces, each of which interrupts the answer to the one before. */
const isAnswer = (message?: ChatMessage) =>
  message?.role === 'ai' && (message.interrupted ? isCare(message.text) : !!message.text?.trim())

function questionsOf(dialogue: Dialogue | null): Question[] {
  return (dialogue?.messages ?? []).flatMap((message, i, messages): Question[] => {
    if (message?.role !== 'user' || message.interrupted) return []
    const withImage = !!message.image || (Array.isArray(message.images) && message.images.length > 0)
    const text = ownWords(String(message.text ?? '').trim()) || (withImage ? PHOTO_ONLY : '')
    if (!text) return []
    const at = Number(message.at) || dialogue!.updatedAt || dialogue!.createdAt || 0
    const key = message.id ? `i:${message.id}` : `t:${at}:${text}:${withImage ? 'img' : ''}`
    const answers = isWaitingForAnswer(messages[i - 1], message.at)
    const reply = messages[i + 1]
    // Parents read this list, and somebody at home may be what he needs help against.
    const answer = messages.find((one, at) => at > i && isAnswer(one))
    if (isCare(answer?.text ?? '')) return []
    const refused = !!reply?.interrupted && String(reply.text).includes(NOT_ACCEPTED)
    const more = { ...(answers && { answers }), ...(refused && { refused }) }
    return [{ key, id: message.id, text, at, withImage, ...more }]
  })
}

class QuestionList {
  readonly rows: QaEntry[] = []
  private readonly taken = new Set<string>()

  add(key: string, row: QaEntry): void {
    if (this.taken.has(key)) return
    this.taken.add(key)
    this.rows.push(row)
  }

  addAll(questions: readonly Question[] | null, source: Source): void {
    for (const { key: own, ...question } of questions ?? []) {
      // A report question never hides a chat question that happens to have the same id.
      const key = source.kind === 'report' ? `r:${own}` : own
      this.add(key, { ...question, id: question.id || key, ...source })
    }
  }
}
