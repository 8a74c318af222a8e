import { expect, test } from 'vitest'
import { readSigns, rowsOf, SIGNS } from './speechSigns'

const [head, ...lines] = SIGNS.trim().split('\n')

test.each(lines)('%s', (line) => {
  const [said, example] = line.split(/ {2,}/).slice(-2) as [string, string]
  const others = lines.filter((other) => other !== line)
  const spoken = readSigns(example)
  if (said !== 'silent') expect(spoken).toContain(said)
  expect(readSigns(example, rowsOf([head, ...others].join('\n')))).not.toBe(spoken)
})
