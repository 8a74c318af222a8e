/** Chat messages as every conversation of the page uses them: ids, fixed texts, and what of them a model gets to read. */
import type { ChatMessage as StoredMessage } from '../../common/records/conversation'
import { NOT_ACCEPTED } from '../../common/names'

/** A stored message with what is known only while its reply is on the way. */
export interface ChatMessage extends StoredMessage {
  /** The reply still waits for text or is still being written. */
  pending?: true
  /** Its text has begun and goes on. */
  writing?: true
  /** What the system is doing, shown while the reply is pending. */
  hint?: string
  /** A deep answer is on its way and has no text yet. */
  deepPending?: true
}

export interface HistoryEntry {
  role: 'user' | 'ai'
  text: string
}

const CHAT_HISTORY_BUDGET = 6000
export const KB_HISTORY_BUDGET = 3000

export const RECEIPT_REPLY = '收到，需要做什么？'
export const VOICE_PENDING_TEXT = '（语音识别中…）'
export const VOICE_PENDING_SLOW_TEXT = '（语音识别中…高峰期可能稍慢）'
export const VOICE_EMPTY_TEXT = '（语音）'
export const VOICE_IGNORED_TEXT = '（无效语音，已忽略）'
export const NOT_HEARD_TEXT = '（这句没听清，请再说一遍）'
export const NOT_HEARD_REPLY = '没听清，再按一次语音按钮说一遍吧。'
export const INTERRUPTED_TEXT = '（已打断）'
export const STOPPED_TEXT = '（已停止）'
export const CALL_NOTICE_PREFIX = '📞 实时通话'
export const MIC_NOTICE_PREFIX = '🎤 麦克风无法开启'
export const THINKING_TEXT = '别着急，我正在深入思考...'

export const WELCOME_MESSAGE: ChatMessage = {
  id: 'welcome',
  role: 'ai',
  text: '你好，我是Pelomi，小学到高中全学科都能辅导。可以打字提问，点下方"语音输入"开口说，或"实时通话"像打电话一样对话；讲题可以点"图片上传"传照片，或"拍照上传"当场拍几张（都能一次发多张）。',
}

/** The version of a reply that its bubble shows. */
export const displayedText = ({ showDeep, deepText, text }: ChatMessage): string =>
  (showDeep && deepText) || text

let made = 0

export const newMessageId = (): string => `m${Date.now().toString(36)}${(++made).toString(36)}`

/** Gives every message of a loaded list an id of its own; the first one keeps a shared id. */
export function dedupeMessageIds(messages: ChatMessage[]): ChatMessage[] {
  const taken = new Set<string>()
  // A fresh id may not take one that a later message holds already.
  const held = new Set(messages.map(({ id }) => id))
  return messages.map((message) => {
    let { id } = message
    if (!id || taken.has(id)) {
      do id = newMessageId()
      while (held.has(id) || taken.has(id))
    }
    taken.add(id)
    return id === message.id ? message : { ...message, id }
  })
}

export type SysKind = 'receipt' | 'deepfail' | 'contfail' | 'asr-empty' | 'wake'

/** The id of a notice that is shown but neither stored nor read by a model. */
export const sysMessageId = (kind: SysKind): string =>
  `sys-${kind}-${Date.now()}-${Math.random().toString(36).slice(2, 7)}`

export const isSysMessage = (id: string): boolean => id === 'welcome' || id.startsWith('sys-')

// The sentence with 请再说一遍 stands in conversations that older versions stored.
const PLACEHOLDERS = ['', RECEIPT_REPLY, VOICE_EMPTY_TEXT, '没听清，请再说一遍。', NOT_HEARD_REPLY]
const PLACEHOLDER_STARTS = [
  '（语音识别中',
  CALL_NOTICE_PREFIX,
  INTERRUPTED_TEXT,
  '（无效语音',
  '（这句没听清',
  MIC_NOTICE_PREFIX,
]

/** Whether a text only stands in for speech or a notice, so that nobody really said it. */
export function isPlaceholderText(text: string): boolean {
  const trimmed = text.trim()
  return PLACEHOLDERS.includes(trimmed) || PLACEHOLDER_STARTS.some((start) => trimmed.startsWith(start))
}

/** A service that refused a question would refuse every later one with which the same words come along. */
export const sinceRefusal = <T extends Pick<ChatMessage, 'text' | 'interrupted'>>(messages: readonly T[]) =>
  messages.slice(
    messages.findLastIndex(({ text, interrupted }) => interrupted && text.includes(NOT_ACCEPTED)) + 1,
  )

export function toHistory(messages: ChatMessage[]): HistoryEntry[] {
  return sinceRefusal(messages)
    .filter(
      ({ id, role, text, interrupted, pending }) =>
        !isSysMessage(id) && !isPlaceholderText(text) && !interrupted && !(role === 'ai' && pending),
    )
    .map(({ role, text, deepText, deepCut }) => ({
      role,
      text: (role === 'ai' && !deepCut && deepText) || text,
    }))
}

/**
 * Of replies that begin alike only the newest stays: several would teach the model to repeat itself again, and the next
 * question is about the newest.
 */
function dropRepeatedReplies(entries: HistoryEntry[]): HistoryEntry[] {
  const seen = new Set<string>()
  return entries
    .toReversed()
    .filter(({ role, text }) => {
      const key = text.replace(/\s/g, '').slice(0, 40)
      if (role === 'user' || key.length < 12) return true
      if (seen.has(key)) return false
      seen.add(key)
      return true
    })
    .toReversed()
}

export const fromFirstQuestion = <T extends Pick<HistoryEntry, 'role'>>(entries: T[]): T[] => {
  const first = entries.findIndex(({ role }) => role === 'user')
  return first < 0 ? [] : entries.slice(first)
}

/** The newest turns that fit; the newest question and its reply go along, however long they are. */
function fitHistoryBudget(entries: HistoryEntry[], budget = CHAT_HISTORY_BUDGET): HistoryEntry[] {
  let first = entries.length
  let total = 0
  let hasQuestion = false
  while (first > 0) {
    const { role, text } = entries[first - 1]!
    total += text.length
    if (total > budget && hasQuestion) break
    hasQuestion ||= role === 'user'
    first--
  }
  return fromFirstQuestion(entries.slice(first))
}

const historyOf = (messages: ChatMessage[], budget?: number) =>
  fitHistoryBudget(dropRepeatedReplies(toHistory(messages)), budget)

function before(messages: ChatMessage[], question: ChatMessage): ChatMessage[] {
  const at = messages.findIndex(({ id }) => id === question.id)
  return at < 0 ? messages : messages.slice(0, at)
}

/** What was said before a question. */
export const buildHistory = (messages: ChatMessage[], question: ChatMessage, budget?: number) =>
  historyOf(before(messages, question), budget)

/** What was said up to and with a question, for continuing its reply. */
export const buildHistoryIncluding = (messages: ChatMessage[], question: ChatMessage, budget?: number) =>
  historyOf(
    [...before(messages, question), messages.find(({ id }) => id === question.id) ?? question],
    budget,
  )

/** Spoken turns are answered faster with less to read. */
export const voiceHistory = (messages: ChatMessage[], question: ChatMessage): HistoryEntry[] =>
  fromFirstQuestion(buildHistory(messages, question).slice(-10))

export const conversationTitle = (messages: ChatMessage[]): string =>
  messages.find(({ role, text }) => role === 'user' && text)?.text.slice(0, 24) ?? ''
