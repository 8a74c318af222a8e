/** What the read-only history window makes of stored days and messages. */
import type { DateIndexEntry } from '../../common/records/assignment'
import { displayedText, type ChatMessage } from '../conversation/messages'
import { messageImages } from '../images/references'
import { hasRichBlocks, splitBlocks } from '../rich/replyBlocks'

export interface HistoryBubble {
  /**
   * The stored id, or h- and the message's index in the input where that is empty. Dropped
   * messages still count, so a fallback does not depend on which ones were left out.
   */
  id: string
  role: 'user' | 'ai'
  text: string
  images: string[]
  spoken: boolean
  interrupted: boolean
  /** Another version of the reply exists, which only the main window can switch to. */
  hasDeep: boolean
  /**
   * True for an AI reply with rich blocks; the same text from the user stays false.
   */
  rich: boolean
}

/**
 * Keeps the order of the messages. Returning an empty array inside flatMap drops a message that
 * has neither text nor pictures. Any role other than user is treated as ai.
 */
export function toHistoryBubbles(messages: readonly ChatMessage[]): HistoryBubble[] {
  return messages.flatMap((message, index) => {
    const role = message.role === 'user' ? 'user' : 'ai'
    const text = displayedText(message) || ''
    const images = messageImages(message)
    if (!text && images.length === 0) return []
    return {
      id: message.id || `h-${index}`,
      role,
      text,
      images,
      spoken: message.source === 'voice',
      interrupted: !!message.interrupted,
      hasDeep: !!message.deepText && message.deepText !== text,
      rich: role === 'ai' && hasRichBlocks(splitBlocks(text)),
    }
  })
}

interface MonthGroup {
  label: string
  items: DateIndexEntry[]
}

/**
 * Groups follow the order in which their months first appear, and entries keep their order within
 * a group; nothing is sorted, so the caller's order decides.
 */
export function groupDatesByMonth(dates: readonly DateIndexEntry[], now = new Date()): MonthGroup[] {
  const groups = new Map<string, MonthGroup>()
  for (const entry of dates) {
    const [, year, month] = /^(\d{4})-(\d{2})-\d{2}$/.exec(entry.date) ?? []
    if (!year || !month) continue
    // With now in 2026, 2025-11-09 gives 2025年11月 and 2026-02-03 gives 2月: Number drops the
    // leading zero, and the current year is left out.
    const label = `${Number(year) === now.getFullYear() ? '' : `${Number(year)}年`}${Number(month)}月`
    const group = groups.get(label) ?? { label, items: [] }
    group.items.push(entry)
    groups.set(label, group)
  }
  return [...groups.values()]
}
