import { expect, test } from 'vitest'
import { readTable, saySigns, SIGNS } from './speechSigns'

const [head, ...rows] = SIGNS.trim().split('\n')

test.each(rows)('%s', (row) => {
  const [said, example] = row.split(/ {2,}/).slice(-2) as [string, string]
  const spoken = saySigns(example)
  if (said !== 'silent') expect(spoken).toContain(said)
  const others = [head, ...rows.filter((other) => other !== row)].join('\n')
  expect(saySigns(example, readTable(others))).not.toBe(spoken)
})
