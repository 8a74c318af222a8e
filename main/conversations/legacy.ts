import fs from 'node:fs'
import { isValidDate, todayStr } from '../../common/time/date'
import type { ConversationFile } from '../../common/records/conversation'
import { FileBusy } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { normalize } from './conversation'
import { conversationPath, saveConversation } from './days'
import { readSessionFile, type StoredSession } from './sessionFile'

/** The oldest versions kept the whole chat in this one file. */
const legacyPath = () => inDataRoot('conversations', 'current.json')

export function loadLegacyConversation(): ConversationFile | null {
  const read = readSessionFile(legacyPath())
  if (read.state === 'ok') return normalize(read.value, legacyDay(read.value))
  if (read.state === 'damaged') console.warn('[store] 旧存档读取失败：', read.error)
  return null
}

function legacyDay({ messages, updatedAt }: StoredSession): string {
  const moments = [messages.at(-1)?.at, updatedAt].filter((at) => typeof at === 'number' && at > 0)
  return moments.map((at) => todayStr(at as number)).find(isValidDate) ?? todayStr()
}

/** Moves the single file out of the way; answers its new path. */
function archiveLegacyConversation(): string | null {
  if (!fs.existsSync(legacyPath())) return null
  const target = `${legacyPath()}.migrated-${Date.now()}`
  try {
    fs.renameSync(legacyPath(), target)
    return target
  } catch (error) {
    console.warn('[store] 旧存档归档失败：', error)
    return null
  }
}

/** Turns the single file into the file of its day, never over one that exists. Raises only `FileBusy`. */
export async function migrateLegacyConversation(): Promise<void> {
  try {
    const legacy = loadLegacyConversation()
    if (!legacy || legacy.messages.length === 0) return
    const { date, messages } = legacy
    if (fs.existsSync(conversationPath(date))) {
      console.log(`[migrate] conversations/${date}.json 已存在，跳过迁移（旧文件保留）`)
    } else {
      await saveConversation(legacy)
      console.log(`[migrate] 旧存档已迁移到 conversations/${date}.json（${messages.length} 条消息）`)
    }
    const archived = archiveLegacyConversation()
    if (archived) console.log(`[migrate] 旧文件已归档：${archived}`)
  } catch (error) {
    if (error instanceof FileBusy) throw error
    console.warn('[migrate] 旧存档迁移失败（不阻断启动）：', error)
  }
}
