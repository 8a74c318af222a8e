/** Loads the main chat when the window opens, and saves it soon after each change. */
import { create } from 'zustand'
import type { ConversationFile } from '../../common/records/conversation'
import { addDays, dayStr } from '../../common/time/days'
import { bridge, canUse } from '../bridge'
import { untilRead } from '../window/keepReading'
import { isSavingPaused } from '../window/savingPause'
import { changeMain, mainMessages } from './mainMessages'
import {
  conversationTitle,
  dedupeMessageIds,
  isSysMessage,
  WELCOME_MESSAGE,
  type ChatMessage,
} from '../conversation/messages'
import { CHAT_HISTORY_DAYS, mergeRecentDays, pruneByAge, stampMessageTimes } from './recentDays'
import { SAVE_AGAIN_MS, tellUnsaved } from '../conversation/StoredTalk'
import { getChatSessions, MAIN_CHAT_KEY, useChatSessions } from '../conversation/sessions'

const SAVE_AFTER_MS = 1500
const DAY_MS = 24 * 3_600_000

let meta = { id: '', createdAt: Date.now() }
let loading: Promise<void> | undefined
let timer: ReturnType<typeof setTimeout> | undefined
let failing = false
/** By `performance.now`, which began with the window: its start prunes, too. */
let prunedAt = 0

function storedMessage(message: ChatMessage): ChatMessage {
  const { id, role, text, at, images, image, source, interrupted, truncated, looped } = message
  const { deepText, deepModel, showDeep, deepCut, pending, writing } = message
  const isDeep = writing && deepText
  return {
    id,
    role,
    text,
    at: at ?? Date.now(),
    ...(images?.length ? { images } : image && { image }),
    ...(source && { source }),
    ...(interrupted && { interrupted }),
    // Whoever finds half a reply at the next start can have the rest of it.
    ...((truncated || pending || (writing && !isDeep)) && { truncated: true as const }),
    ...(looped && { looped }),
    ...(deepText && { deepText }),
    ...(deepModel && { deepModel }),
    ...(showDeep && { showDeep }),
    ...((deepCut || isDeep) && { deepCut: true as const }),
  }
}

export function serializeMainChat(): ConversationFile {
  const messages = mainMessages()
    .filter(({ id, pending, text }) => !isSysMessage(id) && !(pending && !text))
    .map(storedMessage)
  const title = conversationTitle(messages)
  return { ...meta, date: dayStr(), title, updatedAt: Date.now(), messages }
}

export const isMainChatLoaded = (): boolean => !!getChatSessions().get(MAIN_CHAT_KEY)?.loaded

/** Writes the conversation before this returns, for moments after which the window may be gone. */
export function saveChatNow(): void {
  const conversation = serializeMainChat()
  if (isMainChatLoaded()) bridge.saveChatConversationSync(conversation)
  else if (conversation.messages.length)
    bridge.saveChatConversationSync({ ...conversation, behindStored: true })
}

/**
 * Hands the messages that are too old over to the conversations of their days, where the question log finds them;
 * answers those that went. Without an answer they stay, and the next save tries again.
 */
async function retireOld(messages: ChatMessage[]): Promise<ChatMessage[]> {
  const kept = pruneByAge(messages, Date.now()).length
  const old = messages.slice(0, messages.length - kept)
  const said = old.filter(({ id }) => !isSysMessage(id)).map(storedMessage)
  if (!old.length || (said.length && !(await bridge.retireChatMessages(said).catch(() => false)))) return []
  console.info(`[chat] 按龄清理：移除 ${old.length} 条超过 ${CHAT_HISTORY_DAYS} 天的消息，剩余 ${kept} 条`)
  return old
}

/** Once a day: the clock may be set right in the middle of a talk, whose beginning would seem to be from long ago. */
async function prune(): Promise<void> {
  if (performance.now() - prunedAt < DAY_MS) return
  prunedAt = performance.now()
  const gone = new Set((await retireOld(mainMessages())).map(({ id }) => id))
  if (!gone.size) return
  changeMain((messages) => {
    const kept = messages.filter(({ id }) => !gone.has(id))
    return kept.length ? kept : [WELCOME_MESSAGE]
  })
}

async function save(): Promise<void> {
  await prune()
  clearTimeout(timer)
  timer = undefined
  const saved = await bridge.saveChatConversation(serializeMainChat()).catch(() => false)
  // While a backup is brought in, what stands here is no longer wanted.
  if (!saved && !failing && !isSavingPaused()) tellUnsaved('对话')
  failing = !saved
  if (failing) timer ??= setTimeout(() => void save(), SAVE_AGAIN_MS)
}

/** Further changes don't put it off: a long reply changes all the time, and a crash would take the question too. */
function scheduleSave(): void {
  timer ??= setTimeout(() => void save(), SAVE_AFTER_MS)
}

/** The id of what the pupil said last. */
const lastSaid = (messages: ChatMessage[]) => messages.findLast(({ role }) => role === 'user')?.id

/** The conversations of the last days, as versions before the one main chat kept them. */
async function recentDays(now: number): Promise<ChatMessage[]> {
  const first = addDays(dayStr(now), 1 - CHAT_HISTORY_DAYS)
  const stored = await bridge.loadDates()
  const days = stored.map(({ date }) => date).filter((day) => day >= first && day <= dayStr(now))
  const files = await Promise.all(days.map((day) => bridge.loadConversation(day)))
  const messages = mergeRecentDays(files, now)
  console.info(
    `[chat] 首次运行：合并 ${files.length} 天旧会话 → ${messages.length} 条消息（窗口 ${CHAT_HISTORY_DAYS} 天）`,
  )
  return [WELCOME_MESSAGE, ...messages]
}

async function read() {
  const now = Date.now()
  const stored = canUse('loadChatConversation') ? await bridge.loadChatConversation() : null
  if (!stored) {
    const messages = canUse('loadDates') ? await recentDays(now) : []
    return { meta: { id: `chat-${now}`, createdAt: now }, messages, changed: true }
  }
  const createdAt = stored.createdAt || now
  const all = stampMessageTimes(dedupeMessageIds(stored.messages ?? []), createdAt)
  const gone = await retireOld(all)
  return { meta: { id: stored.id, createdAt }, messages: all.slice(gone.length), changed: gone.length > 0 }
}

/** Why what was said earlier isn't there yet. */
export const useMainUnread = create<{ problem: string }>(() => ({ problem: '' }))

/** Until the stored conversation was read, nothing is saved: it would be lost. */
async function load(): Promise<void> {
  const stored = await untilRead('以前的对话', read, (problem) => useMainUnread.setState({ problem }))
  meta = stored.meta
  // What was said while the file was read comes behind it.
  const since = mainMessages().filter(({ id }) => id !== WELCOME_MESSAGE.id)
  const all = [...(stored.messages.length ? stored.messages : [WELCOME_MESSAGE]), ...since]
  getChatSessions().ensure(MAIN_CHAT_KEY, all, true)
  if (stored.changed || since.length) scheduleSave()
}

/** Reads the stored conversation, once for each window. */
export const loadMainChat = (): Promise<void> => (loading ??= load())

/** Saves after every change, and what is left when the window closes. */
export function watchMainStorage(): () => void {
  const end = useChatSessions.subscribe(({ sessions }, before) => {
    const now = sessions[MAIN_CHAT_KEY]
    const then = before.sessions[MAIN_CHAT_KEY]
    if (!now?.loaded || !then?.loaded || now.messages === then.messages) return
    // A page that is busy when the application ends is closed before its last word.
    if (lastSaid(now.messages) !== lastSaid(then.messages)) void save()
    else scheduleSave()
  })
  window.addEventListener('beforeunload', saveChatNow)
  return () => {
    end()
    clearTimeout(timer)
    timer = undefined
    window.removeEventListener('beforeunload', saveChatNow)
  }
}
