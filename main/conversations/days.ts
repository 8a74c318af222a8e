import fs from 'node:fs'
import { isValidDate, todayStr } from '../../common/time/date'
import type { ChatMessage, ConversationFile } from '../../common/records/conversation'
import { timesInOrder } from '../../common/time/timesInOrder'
import { FileBusy } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { removeOlder } from '../base/entryFiles'
import type { writeUserFile } from '../base/userFiles'
import { logAgreesWithClock } from '../ledgers/opLog'
import { emptyConversation, normalize } from './conversation'
import { loadSession, saveSession, setAside } from './sessionFile'

const DAY_FILE = /^\d{4}-\d{2}-\d{2}\.json$/

const conversationsDir = () => inDataRoot('conversations')

const dayOf = (date: unknown): string => (isValidDate(date) ? date : todayStr())

export const conversationPath = (date?: string): string => inDataRoot('conversations', `${dayOf(date)}.json`)

/** The conversation of one day (today for anything that is no date); a day without one gets an empty file. */
export async function loadConversation(date?: string): Promise<ConversationFile> {
  const day = dayOf(date)
  const file = conversationPath(day)
  const read = loadSession(file, {
    odd: '[store] 存档结构异常，按空会话处理',
    damaged: '[store] 存档解析失败（原文件保留，未删除）：',
  })
  if (read.state === 'ok') return normalize(read.value, day)
  const fresh = emptyConversation(day)
  // A file that could not be moved aside stays as it is: the empty conversation must not replace it.
  if (read.state === 'kept' || (read.state === 'odd' && !setAside(file))) return fresh
  return saveFresh(fresh)
}

/** Saves to the file of the conversation's own day, however late that is. */
export async function saveConversation(
  conversation: ConversationFile,
  write?: typeof writeUserFile,
): Promise<void> {
  const whole = normalize(conversation, todayStr())
  await saveSession(conversationPath(whole.date), whole, {}, write)
}

export function clearConversation(date?: string): Promise<ConversationFile> {
  return saveFresh(emptyConversation(dayOf(date)))
}

async function saveFresh(fresh: ConversationFile): Promise<ConversationFile> {
  try {
    await saveConversation(fresh)
  } catch (error) {
    if (error instanceof FileBusy) throw error
    console.warn('[store] 新建存档写入失败：', error)
  }
  return fresh
}

/** The days that have a file, newest first. */
export function listConversationDates(): string[] {
  if (!fs.existsSync(conversationsDir())) return []
  return fs
    .readdirSync(conversationsDir())
    .filter((name) => DAY_FILE.test(name))
    .map((name) => name.slice(0, 10))
    .filter(isValidDate)
    .sort()
    .reverse()
}

/** A day that the month doesn't have runs on into the next one. */
function oldestKept(months: number): string {
  const today = new Date()
  return todayStr(new Date(today.getFullYear(), today.getMonth() - months, today.getDate()))
}

/** Deletes day files from before the same day that many months ago; answers how many went. */
export const purgeOldConversations = (months = 6): number =>
  logAgreesWithClock(months) ? removeOlder(conversationsDir(), DAY_FILE, oldestKept(months)) : 0

/** Adds messages to the conversations of the days on which they were said. */
export async function fileByDay(messages: readonly ChatMessage[]): Promise<void> {
  const times = timesInOrder(
    messages.map(({ at }) => at),
    Date.now(),
  )
  const said = new Map<string, ChatMessage[]>()
  messages.forEach((message, i) => {
    const day = todayStr(times[i])
    said.set(day, [...(said.get(day) ?? []), message])
  })
  for (const [date, added] of said) {
    const conversation = await loadConversation(date)
    const known = new Set(conversation.messages.map(({ id }) => id))
    const more = added.filter(({ id }) => !known.has(id))
    if (more.length)
      await saveConversation({
        ...conversation,
        date,
        messages: [...conversation.messages, ...more],
        updatedAt: Date.now(),
      })
  }
}
