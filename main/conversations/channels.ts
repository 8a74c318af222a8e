import { healDegenerateReplies } from '../../common/text/loops'
import type { ConversationFile } from '../../common/records/conversation'
import { inLine } from '../base/inLine'
import { errorText, logLine } from '../base/log'
import { isStale } from '../base/staleness'
import { writeUserFileNow } from '../base/userFiles'
import { answer, handle, handleChange, handleInLine, handleRead } from '../ipc/handle'
import { weekAgreesWithClock } from '../ledgers/opLog'
import { kbPaths, listKbSessionsOf, loadKbSession, removeKbSessionsOf, saveKbSession } from './boardSessions'
import {
  clearConversation,
  conversationPath,
  fileByDay,
  loadConversation,
  purgeOldConversations,
  saveConversation,
} from './days'
import { chatPath, clearChatConversation, loadChatConversation, saveChatConversation } from './mainChat'
import { appendCompanionQa } from './questionFiles'
import { buildQaLog, questionsAbout } from './questionLog'
import { loadReportSession, saveReportSession } from './reportSession'

/** Saves without ever failing the request: a lost save is logged, not shown to the pupil. */
async function trySave(line: string, save: () => Promise<void>, failed: string): Promise<boolean> {
  try {
    await inLine(line, save)
    return true
  } catch (error) {
    logLine('store', `${failed}：${errorText(error)}`)
    return false
  }
}

export function registerConversationChannels(): void {
  handleInLine('conv', 'conv:load', async (_from, date) => {
    const conversation = await loadConversation(date)
    const { id, messages } = conversation
    // The path of the day that was read: after midnight today's would be another one.
    const file = conversationPath(conversation.date)
    logLine('store', `读取会话 date=${conversation.date} id=${id} 消息=${messages.length}条 路径=${file}`)
    return conversation
  })
  handle('conv:save', (from, conversation) => {
    return !isStale(from) && trySave('conv', () => saveConversation(conversation), '存档写入失败')
  })
  answer('conv:save-sync', (from, conversation) => {
    const save = () => saveConversation(conversation, writeUserFileNow)
    if (!isStale(from)) void trySave('conv', save, '退出前存档写入失败')
  })
  handleChange('conv', 'conv:clear', async (_from, date) => {
    const fresh = await clearConversation(date)
    logLine('store', `新建会话 date=${fresh.date} id=${fresh.id}`)
    return fresh
  })

  handleInLine('mainchat', 'mainchat:load', () => loadHealedChat())
  handle('mainchat:save', (from, conversation) => {
    return !isStale(from) && trySave('mainchat', () => saveChatConversation(conversation), '主对话写入失败')
  })
  answer('mainchat:save-sync', (from, conversation) => {
    const save = () => saveChatConversation(conversation, writeUserFileNow)
    if (!isStale(from)) void trySave('mainchat', save, '退出前主对话写入失败')
  })
  handleChange('mainchat', 'mainchat:clear', async () => {
    const fresh = await clearChatConversation()
    logLine('store', `主对话已重置 id=${fresh.id}`)
    return fresh
  })

  handleChange('conv', 'mainchat:retire', async (_from, messages) => {
    if (!(await weekAgreesWithClock())) return false
    await fileByDay(messages)
    return true
  })

  handleInLine('kbconv', 'kbconv:load', (_from, assignmentId, block) => loadKbSession(assignmentId, block))
  handleInLine('kbconv', 'kbconv:save', async (from, session) => {
    if (!isStale(from)) await saveKbSession(session)
    return true as const
  })
  handleInLine('kbconv', 'kbconv:list', (_from, assignmentId) => listKbSessionsOf(assignmentId))
  handleChange('kbconv', 'kbconv:remove', (_from, assignmentId) => {
    const removed = removeKbSessionsOf(assignmentId)
    const { count } = kbPaths()
    if (removed > 0) logLine('kb', `删除作业 ${assignmentId} 的追问会话 ${removed} 份，目录现存 ${count} 份`)
    return removed
  })
  handleInLine('report', 'report:load', () => loadReportSession())
  handleInLine('report', 'report:save', async (from, session) => {
    if (!isStale(from)) await saveReportSession(session)
    return true as const
  })

  handleRead('qa:log', (_from, ids) => {
    if (ids) return questionsAbout(ids)
    purgeOldConversations(6)
    return buildQaLog()
  })
  handleChange('companion', 'companion:qa', (_from, entry) => appendCompanionQa(entry))
}

/** Looping replies are cut when they are read: shown, spoken and given back as context, all three are clean. */
function loadHealedChat(): ConversationFile | null {
  const chat = loadChatConversation()
  if (!chat) {
    logLine('store', `主对话不存在（首次运行，路径=${chatPath()}）`)
    return null
  }
  const { healed, droppedLines } = healDegenerateReplies(chat.messages)
  if (healed > 0)
    logLine('store', `主对话载入自愈：${healed} 条回复里的尾部重复已裁掉（共 ${droppedLines} 行）`)
  logLine('store', `读取主对话 id=${chat.id} 消息=${chat.messages.length}条 路径=${chatPath()}`)
  return chat
}
