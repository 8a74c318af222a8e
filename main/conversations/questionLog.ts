import type { ChatMessage, QaEntry } from '../../common/records/conversation'
import { listAllKbSessions } from './boardSessions'
import { conversationPath, listConversationDates } from './days'
import { loadLegacyConversation } from './legacy'
import { chatPath } from './mainChat'
import { loadCompanionQa, loadQuizQa } from './questionFiles'
import { reportPath } from './reportSession'
import { peekSession } from './sessionFile'

/** The companion pane stores the same text for a question that is only photos. */
const IMAGE_ONLY_QA_TEXT = '（只发了图片）'

interface Dialogue {
  createdAt: number
  updatedAt: number
  messages: ChatMessage[]
}

/** Every question that the pupil asked anywhere, unsorted; the first source of a question wins. */
export function buildQaLog(): QaEntry[] {
  const log = new QuestionList()
  const files = [chatPath(), ...listConversationDates().map(conversationPath)]
  for (const file of files) log.addDialogue(peekSession(file), { kind: 'chat' })
  log.addDialogue(loadLegacyConversation(), { kind: 'chat' })
  log.addDialogue(peekSession(reportPath()), { kind: 'report' })
  addAboutHomework(log)
  return log.rows
}

/** The questions about these assignments, without reading all the dialogues that are about none. */
export function questionsAbout(assignmentIds: readonly string[]): QaEntry[] {
  const log = new QuestionList()
  addAboutHomework(log, (id) => assignmentIds.includes(id))
  return log.rows
}

function addAboutHomework(log: QuestionList, isWanted = (_assignmentId: string) => true): void {
  for (const { id, text, at, assignmentId, withImage } of loadCompanionQa()) {
    if (!isWanted(assignmentId)) continue
    log.add(`w:i:${id}`, { id, text, at, kind: 'workbench', assignmentId, withImage })
  }
  for (const { id, text, at, assignmentId, block } of loadQuizQa()) {
    if (isWanted(assignmentId)) log.add(`q:i:${id}`, { id, text, at, kind: 'quiz', assignmentId, block })
  }
  for (const session of listAllKbSessions(isWanted)) {
    const { assignmentId, block } = session
    log.addDialogue(session, { kind: 'kb', assignmentId, block })
  }
}

class QuestionList {
  readonly rows: QaEntry[] = []
  private readonly taken = new Set<string>()

  add(key: string, row: QaEntry): void {
    if (this.taken.has(key)) return
    this.taken.add(key)
    this.rows.push(row)
  }

  addDialogue(dialogue: Dialogue | null, source: Pick<QaEntry, 'kind' | 'assignmentId' | 'block'>): void {
    for (const message of dialogue?.messages ?? []) {
      if (message?.role !== 'user' || message.interrupted) continue
      const withImage = !!message.image || (Array.isArray(message.images) && message.images.length > 0)
      const text = String(message.text ?? '').trim() || (withImage ? IMAGE_ONLY_QA_TEXT : '')
      if (!text) continue
      const at = Number(message.at) || dialogue!.updatedAt || dialogue!.createdAt || 0
      const own = message.id ? `i:${message.id}` : `t:${at}:${text}:${withImage ? 'img' : ''}`
      // A report question never hides a chat question that happens to have the same id.
      const key = source.kind === 'report' ? `r:${own}` : own
      this.add(key, { id: message.id || key, text, at, ...source, withImage })
    }
  }
}
