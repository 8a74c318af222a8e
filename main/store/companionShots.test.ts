/*
 * Tests how photos of a child at work expire, with real files in a temporary folder and, where
 * time matters, a faked clock. A photo past its week must leave the homework's list and then the
 * disk, unless another record names it. The files are deleted after the call has already returned,
 * so the tests poll for what is left. Each test also writes a log entry of the day before, against
 * which the clock is checked.
 */
import { existsSync } from 'node:fs'
import { expect, test, vi } from 'vitest'
import type { CompanionShot } from '../../common/records/assignment'
import { getAssignment, patchAssignment, removeAssignment } from './assignments'
import { dropOldShots, dropShotsInTime } from './companionShots'
import { assignment, freshDataRoot } from './fixtures'

const root = freshDataRoot()
const DAY = 24 * 60 * 60_000
const shot = (name: string, age = 0): CompanionShot => ({ name, at: Date.now() - age })
/**
 * Answers in the order of the names given, so the result can be compared with a plain list.
 */
const left = (names: string[]) => names.filter((name) => existsSync(root.at(`images/${name}`)))

/** The log of a child who was here on that day. */
const worked = (at: number) =>
  root.put(`oplog/${new Date(at).toLocaleDateString('sv').slice(0, 7)}.json`, [{ id: 'o', at }])

test('a clock that leapt ahead deletes no photo, nor does the right one those of before it was set', async () => {
  const year = 365 * DAY
  // By its own date the first photo is 30 years old, but the homework is from yesterday, and the
  // later of the two moments counts.
  const shots = [shot('before.jpg', 30 * year), shot('after.jpg', DAY)]
  root.put('assignments/index.json', [
    assignment('a', { createdAt: Date.now() - DAY, companionShots: shots }),
  ])
  worked(Date.now() - DAY)
  await dropOldShots()
  expect(getAssignment('a')!.companionShots).toEqual(shots)
  // Both photos now look more than a week old; only the disagreement between clock and log keeps
  // them. Just `Date` is faked, so real timers go on.
  vi.useFakeTimers({ now: Date.now() + year, toFake: ['Date'] })
  await dropOldShots()
  expect(getAssignment('a')!.companionShots).toEqual(shots)
  vi.useRealTimers()
})

test('a photo goes after its week also where the application is never ended', async () => {
  // The interval has to be faked before it is started, or advancing the time would not reach it.
  vi.useFakeTimers({ toFake: ['setInterval', 'Date'] })
  const names = ['old.jpg', 'week.jpg']
  try {
    for (const name of names) root.put(`images/${name}`, name)
    const companionShots = [shot('old.jpg', 8 * DAY), shot('week.jpg', 6 * DAY)]
    root.put('assignments/index.json', [assignment('a', { createdAt: Date.now() - 9 * DAY, companionShots })])
    worked(Date.now() - DAY)
    dropShotsInTime()
    await vi.waitFor(() => expect(left(names)).toEqual(['week.jpg']))
    // The second photo is then 7.5 days old, and one of the hourly runs must take it without a new
    // start.
    vi.advanceTimersByTime(1.5 * DAY)
    await vi.waitFor(() => expect(left(names)).toEqual([]))
  } finally {
    vi.useRealTimers()
  }
})

test('a photo of the child at work leaves the disk with the list, unless something else names it', async () => {
  const names = ['old.jpg', 'new.jpg', 'asked.jpg', 'late.jpg', 'handed.jpg', 'other.jpg', 'deleted.jpg']
  for (const name of names) root.put(`images/${name}`, name)
  const { at } = shot('')
  // The running session lists old.jpg too, yet that must not keep the file.
  const session = {
    mode: 'coach' as const,
    startedAt: at,
    plannedMinutes: null,
    shots: [shot('old.jpg')],
    asks: [],
  }
  // All four are past their week, but three are named elsewhere: in a conversation, in the changes
  // beside a table, and among the images of a2.
  const old = ['old.jpg', 'asked.jpg', 'late.jpg', 'handed.jpg'].map((name) => shot(name, 8 * DAY))
  root.put('assignments/index.json', [
    assignment('a1', { companion: session, companionShots: [...old, shot('new.jpg'), shot('deleted.jpg')] }),
    assignment('a2', { images: { before: [], after: ['handed.jpg'] }, companionShots: [shot('other.jpg')] }),
  ])
  root.put('conversations/2026-11-05.json', { messages: [{ images: ['asked.jpg'] }] })
  // What a large table has yet to take up.
  root.put('wrongbook/index.json.changes', { images: ['late.jpg'] })

  worked(at - DAY)
  const { updatedAt } = getAssignment('a1')!
  await dropOldShots()
  expect(getAssignment('a1')!.companionShots).toHaveLength(2)
  // Or the parents would be told of that day again.
  expect(getAssignment('a1')!.updatedAt).toBe(updatedAt)
  // Only old.jpg, the first name, may go.
  await vi.waitFor(() => expect(left(names)).toEqual(names.slice(1)))

  // Takes deleted.jpg off the list, and a photo dropped this way goes without waiting for its
  // week.
  await patchAssignment('a1', (now) => ({ companionShots: now.companionShots!.slice(0, 1) }))
  // Of a2 only other.jpg goes, being its only companion photo; handed.jpg was handed in as an
  // image.
  await removeAssignment('a2')
  await vi.waitFor(() => expect(left(names)).toEqual(['new.jpg', 'asked.jpg', 'late.jpg', 'handed.jpg']))
})
