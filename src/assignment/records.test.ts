/*
 * Checks how ids are numbered within a day, and which defaults a new record gets.
 */
import { expect, it, test } from 'vitest'
import { makeAssignment, nextAssignmentId } from './records'

const day = '2025-03-05'

// The highest number counts, not the first gap, and 99 grows to three digits.
test.each([
  [[], '01'],
  [['01', '03'], '04'],
  [['99'], '100'],
  [['100', '02x'], '101'],
])('after the numbers %j comes %s', (taken, next) => {
  // Another day's id and one without the hyphen must not raise the number.
  const all = ['a20250306-07', 'a20250305_08', ...taken.map((n) => `a20250305-${n}`)]
  expect(nextAssignmentId(day, all)).toBe(`a20250305-${next}`)
})

it('fills what is not known, and holds optional fields only when they were given', () => {
  const made = makeAssignment(day, { type: '', content: '', directDone: false })
  expect(made).toMatchObject({
    id: 'a20250305-01',
    type: 'paper',
    content: '',
    directDone: false,
    images: { before: [], after: [] },
    analysisStatus: 'pending',
    studyStatus: 'todo',
  })
  expect(made.createdAt).toBe(made.updatedAt)
  // `toMatchObject` ignores surplus keys, so absence needs its own check.
  expect(Object.keys(makeAssignment(day))).not.toEqual(expect.arrayContaining(['content']))
})
