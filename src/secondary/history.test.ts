/*
 * Pins down how stored days become month groups and stored messages become bubbles, on small
 * hand-made records.
 */
import { expect, it } from 'vitest'
import type { ChatMessage } from '../conversation/messages'
import { groupDatesByMonth, toHistoryBubbles } from './history'

const day = (date: string) => ({ date, title: '', messageCount: 1, updatedAt: 0 })

it('groups days by month, with the year where it is another one, and leaves out what is no day', () => {
  // The last two fail the date pattern: one has no digits, the other has a month and day of one
  // digit.
  const days = ['2026-11-20', '2026-11-02', '2025-11-09', '2025-11-01', 'x', '2025-1-1'].map(day)
  // Months count from 0 here, so this is December 2026. Passing it in keeps the labels independent
  // of the real clock.
  const groups = groupDatesByMonth(days, new Date(2026, 11, 1))
  expect(groups.map(({ label, items }) => [label, items.length])).toEqual([
    ['11月', 2],
    ['2025年11月', 2],
  ])
})

it('shows each message as it was last shown, and none without text and pictures', () => {
  // The cast allows records with just the fields that matter. The message without an id becomes
  // h-3, its place in this list, although the one before it is dropped. The unclosed map in e is
  // not rich, while the closed one in f is.
  const messages = [
    { id: 'a', role: 'ai', text: '快答', deepText: '深答', showDeep: true },
    { id: 'b', role: 'ai', text: '快答', deepText: '深答' },
    { id: 'c', role: 'ai', text: '' },
    { id: '', role: 'user', text: '', images: ['x.jpg'], source: 'voice' },
    { id: 'e', role: 'ai', text: '```markmap\n# 圆' },
    { id: 'f', role: 'ai', text: '```markmap\n# 圆\n```' },
  ] as unknown as ChatMessage[]
  const bubbles = toHistoryBubbles(messages)
  expect(bubbles.map(({ id, text, hasDeep, rich }) => [id, text, hasDeep, rich])).toEqual([
    ['a', '深答', false, false],
    ['b', '快答', true, false],
    ['h-3', '', false, false],
    ['e', '```markmap\n# 圆', false, false],
    ['f', '```markmap\n# 圆\n```', false, true],
  ])
})
