import { expect, test } from 'vitest'
import { FIXED } from './speechFixed'
import { readSigns, rowsOf, SIGNS } from './speechSigns'
import { tokensOf } from './speechTokens'

const [head, ...lines] = SIGNS.trim().split('\n')

test.each(lines)('%s', (line) => {
  const [said, example] = line.split(/ {2,}/).slice(-2) as [string, string]
  const others = lines.filter((other) => other !== line)
  const spoken = readSigns(example)
  const kinds = tokensOf(example).map(({ kind, text }) => `${text} is ${kind}`)
  if (said !== 'silent') expect(spoken, kinds.join(', ')).toContain(said)
  expect(readSigns(example, rowsOf([head, ...others].join('\n')))).not.toBe(spoken)
})

test.each(FIXED)('%s is text without signs, such as %s', (_, example) =>
  expect(tokensOf(example).map(({ kind }) => kind)).toEqual(['fixed']),
)
