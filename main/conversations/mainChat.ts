import { todayStr } from '../../common/time/date'
import type { ConversationFile, Said } from '../../common/records/conversation'
import { FileBusy } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import type { writeUserFile } from '../base/userFiles'
import { emptyConversation, normalize } from './conversation'
import { loadSession, saveSession } from './sessionFile'

export const chatPath = () => inDataRoot('chat', 'session.json')

/** The one running conversation of the chat screen; nothing before its first save. */
export function loadChatConversation(): ConversationFile | null {
  const read = loadSession(chatPath(), {
    odd: '[store] 主对话存档结构异常，按首次运行处理',
    damaged: '[store] 主对话存档解析失败（原文件保留，未删除）：',
  })
  return read.state === 'ok' ? normalize(read.value, todayStr()) : null
}

export const saveChatConversation = (
  conversation: Said<ConversationFile>,
  write?: typeof writeUserFile,
): Promise<void> => saveSession(chatPath(), normalize(conversation, todayStr()), conversation, write)

export async function clearChatConversation(): Promise<ConversationFile> {
  const fresh = emptyConversation()
  try {
    await saveChatConversation(fresh)
  } catch (error) {
    if (error instanceof FileBusy) throw error
    console.warn('[store] 主对话重置写入失败：', error)
  }
  return fresh
}
