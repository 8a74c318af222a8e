import { expect, test } from 'vitest'
import type { ChatMessage } from '../conversation/messages'
import { pruneByAge } from './recentDays'

const now = new Date(2026, 2, 9, 18).getTime()
const DAY = 24 * 3_600_000
const YEAR = 365 * DAY

test.each<[string, ages: number[], kept: number]>([
  ['today and the two days before it', [3 * DAY, 2 * DAY, DAY, 0], 3],
  ['nothing of last week', [9 * DAY, 8 * DAY], 0],
  ['what a clock years behind stamped between yesterday and today', [DAY, 11 * YEAR, 0], 3],
  ['what it stamped before the first words of a Monday', [4 * DAY, 11 * YEAR, 0], 2],
  ['what it stamped in an empty chat', [11 * YEAR, 0], 2],
  ['both halves of a talk in which the clock went back by seconds', [4 * DAY, 4 * DAY + 9000, 0], 1],
  ['what a clock a year ahead stamped, with its neighbours', [4 * DAY, -YEAR, 3 * DAY, 0], 1],
  ['everything, while the clock itself is years behind', [-11 * YEAR, -11 * YEAR - DAY, 0], 3],
])('the main chat keeps %s', (_what, ages, kept) => {
  const messages = ages.map((age, i): ChatMessage => ({
    id: `${i}`,
    role: 'user',
    text: '问',
    at: now - age,
  }))
  expect(pruneByAge(messages, now)).toHaveLength(kept)
})
