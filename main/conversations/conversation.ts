import { isValidDate, todayStr } from '../../common/time/date'
import type { ConversationFile } from '../../common/records/conversation'
import { newSessionId, sessionTimes, textOr } from './sessionFile'

/** Fills in what a stored or submitted conversation lacks, and drops what doesn't belong to it. */
export function normalize(
  raw: Partial<Record<keyof ConversationFile, unknown>>,
  day: string,
): ConversationFile {
  return {
    id: textOr(raw.id, newSessionId()),
    date: isValidDate(raw.date) ? raw.date : day,
    title: textOr(raw.title, ''),
    ...sessionTimes(raw),
  }
}

export const emptyConversation = (date = todayStr()): ConversationFile => normalize({}, date)
