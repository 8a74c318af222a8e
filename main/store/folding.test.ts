/*
 * Checks, under a faked clock, that the timer takes changes into their table only once the journal
 * has been open for over a day and unused for over five minutes.
 */
import fs from 'node:fs'
import { expect, test, vi } from 'vitest'
import { setTimeout as wait } from 'node:timers/promises'
import { patchAssignment } from './assignments'
import { assignment, freshDataRoot } from './fixtures'
import { foldInQuietTimes } from './folding'

const root = freshDataRoot()
const MINUTE = 60_000

test('an application that is never ended writes its tables anew once a day, when nobody is at work', async () => {
  // Three bytes a character make 4.5 million, above the 4 million up to which a table is written
  // whole.
  const rows = [assignment('a1', { description: '题'.repeat(1_500_000) }), assignment('a2')]
  root.put('assignments/index.json', JSON.stringify({ v: 1, data: rows }, null, 2))
  fs.utimesSync(root.at('assignments/index.json'), 1, 1)
  vi.useFakeTimers({ toFake: ['setInterval', 'Date', 'performance'] })
  const later = async (minutes: number) => {
    vi.advanceTimersByTime(minutes * MINUTE)
    await wait(50)
    return root.names('assignments')
  }
  try {
    foldInQuietTimes()
    await patchAssignment('a2', { title: '昨天' })
    expect(await later(23 * 60)).toEqual(['index.json', 'index.json.changes'])
    await patchAssignment('a2', { title: '今天' })
    expect(await later(58)).toHaveLength(2)
    await patchAssignment('a2', { title: '刚才' })
    // The last change came at 23:58, so the look at 24:00 finds it two minutes old; the one at
    // 24:05 finds seven, and folds.
    expect(await later(3)).toHaveLength(2)
    vi.advanceTimersByTime(10 * MINUTE)
    await vi.waitFor(() => expect(root.names('assignments')).toEqual(['index.json']), 10_000)
    expect(root.read('assignments/index.json')).toContain('刚才')
  } finally {
    vi.useRealTimers()
  }
})
