/** The main chat reaches back three calendar days; what is older goes to the conversations of its days. */
import type { ConversationFile } from '../../common/records/conversation'
import { addDays, dateOf, dayStr } from '../../common/time/days'
import { timesInOrder } from '../../common/time/timesInOrder'
import { fromFirstQuestion, type ChatMessage } from '../conversation/messages'

export const CHAT_HISTORY_DAYS = 3
/** The most messages that the list draws. */
const CHAT_SHOWN_MAX = 200

export const windowStartMs = (now: number, days = CHAT_HISTORY_DAYS): number =>
  dateOf(addDays(dayStr(now), 1 - days)).getTime()

const nextMidnightMs = (now: number): number => dateOf(addDays(dayStr(now), 1)).getTime()

export const stampMessageTimes = (messages: ChatMessage[], now: number): ChatMessage[] =>
  messages.every(({ at }) => at)
    ? messages
    : messages.map((message) => (message.at ? message : { ...message, at: now }))

/** Drops the old messages at the front. */
export function pruneByAge(messages: ChatMessage[], now: number, days = CHAT_HISTORY_DAYS): ChatMessage[] {
  const start = windowStartMs(now, days)
  const times = timesInOrder(
    messages.map(({ at }) => at),
    now,
  )
  const first = times.findIndex((at) => at >= start)
  if (first === 0 || !messages.length) return messages
  return first < 0 ? [] : messages.slice(first)
}

function conversationTimeOf({ messages, updatedAt, date }: ConversationFile): number {
  const last = messages.at(-1)?.at ?? 0
  if (last > 0) return last
  if (updatedAt > 0) return updatedAt
  const noon = new Date(`${date}T12:00:00`).getTime()
  return Number.isNaN(noon) ? Date.now() : noon
}

/** Joins the conversations of single days, as older versions kept them, into one. */
export function mergeRecentDays(
  files: (ConversationFile | null | undefined)[],
  now: number,
  days = CHAT_HISTORY_DAYS,
): ChatMessage[] {
  const merged = new Map<string, ChatMessage>()
  for (const file of files) {
    if (!file) continue
    const time = conversationTimeOf(file)
    if (time < windowStartMs(now, days) || time >= nextMidnightMs(now)) continue
    for (const message of fromFirstQuestion(file.messages)) {
      if (message.id && !merged.has(message.id))
        merged.set(message.id, { ...message, at: message.at ?? time })
    }
  }
  const inOrder = [...merged.values()].sort((a, b) => (a.at ?? 0) - (b.at ?? 0))
  return pruneByAge(inOrder, now, days)
}

export const clipForDisplay = (
  messages: ChatMessage[],
  max = CHAT_SHOWN_MAX,
): { messages: ChatMessage[]; hidden: number } => {
  const hidden = Math.max(0, messages.length - max)
  return { messages: hidden ? messages.slice(hidden) : messages, hidden }
}
