/** The messages of the main chat, and every way in which they change. */
import {
  INTERRUPTED_TEXT,
  newMessageId,
  sysMessageId,
  type ChatMessage,
  type SysKind,
} from '../conversation/messages'
import { STOPPED_BY_PUPIL } from '../conversation/carriedPhotos'
import { stampMessageTimes } from './recentDays'
import { requestErrorText } from '../window/requestError'
import { getChatSessions, MAIN_CHAT_KEY, useChatSessions } from '../conversation/sessions'

const NONE: ChatMessage[] = []

/** The newest list; nobody keeps an older one across a wait. */
export const mainMessages = (): ChatMessage[] => getChatSessions().get(MAIN_CHAT_KEY)?.messages ?? NONE

export const useMainMessages = (): ChatMessage[] =>
  useChatSessions(({ sessions }) => sessions[MAIN_CHAT_KEY]?.messages ?? NONE)

export function changeMain(change: (messages: ChatMessage[]) => ChatMessage[]): void {
  getChatSessions().mutate(MAIN_CHAT_KEY, (messages) => stampMessageTimes(change(messages), Date.now()))
}

export const findMessage = (id: string): ChatMessage | undefined =>
  mainMessages().find((message) => message.id === id)

export function patchMessage(id: string, fields: Partial<ChatMessage>): void {
  changeMain((messages) =>
    messages.map((message) => (message.id === id ? { ...message, ...fields } : message)),
  )
}

export const removeMessage = (id: string): void =>
  changeMain((messages) => messages.filter((message) => message.id !== id))

type Said = Omit<ChatMessage, 'id' | 'role' | 'text'>

function add(role: ChatMessage['role'], text: string, fields: Said = {}, id = newMessageId()): ChatMessage {
  const message = { id, role, text, ...fields }
  changeMain((messages) => [...messages, message])
  return message
}

export const addPupilMessage = (text: string, fields: Said): ChatMessage => add('user', text, fields)

/** A reply that is still to come. */
export const addPendingReply = (hint?: string): ChatMessage => add('ai', '', { pending: true, hint })

export const addReply = (text: string): ChatMessage => add('ai', text)

/** A remark of the system, which is neither stored nor read by a model. */
export const addNotice = (kind: SysKind, text: string): ChatMessage => add('ai', text, {}, sysMessageId(kind))

/** Nothing more comes for this message. */
const SETTLED = { pending: undefined, writing: undefined, hint: undefined } as const

export const settleMessage = (id: string, fields: Partial<ChatMessage> = {}): void =>
  patchMessage(id, { ...SETTLED, ...fields })

export function markInterrupted(id: string): void {
  settleMessage(id, { interrupted: true, text: findMessage(id)?.text || INTERRUPTED_TEXT })
}

/** What has arrived stays; unless the pupil stopped it, it can be continued. */
export function failMessage(id: string, error: unknown): void {
  const text = requestErrorText(error)
  if (!findMessage(id)?.text) settleMessage(id, { text, interrupted: true })
  else settleMessage(id, text.includes(STOPPED_BY_PUPIL) ? {} : { truncated: true })
}

/** The question that a reply answers. */
export function questionOf(reply: ChatMessage): ChatMessage | undefined {
  const messages = mainMessages()
  const at = messages.findIndex(({ id }) => id === reply.id)
  return messages.slice(0, Math.max(0, at)).findLast(({ role }) => role === 'user')
}
