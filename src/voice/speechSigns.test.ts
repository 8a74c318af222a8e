/*
 * Tests each row of the sign table by its own example, which must sound different once that row is
 * gone.
 */
import { expect, test } from 'vitest'
import { readTable, saySentence, SIGNS } from './speechSigns'

const [head, ...rows] = SIGNS.trim().split('\n')

test.each(rows)('%s', (row) => {
  const [said, example] = row.split(/ {2,}/).slice(-2) as [string, string]
  const spoken = saySentence(example)
  if (said !== 'silent') expect(said.split(' ').some((word) => spoken.includes(word))).toBe(true)
  // The head stays because readTable skips the first line.
  const others = [head, ...rows.filter((other) => other !== row)].join('\n')
  expect(saySentence(example, readTable(others))).not.toBe(spoken)
})
