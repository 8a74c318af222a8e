import { expect, test } from 'vitest'
import { numeralValue, parseChineseNumerals } from './numerals'

test.each([
  ['十', '10'],
  ['十五题', '15题'],
  ['二十五', '25'],
  ['一百 零五', '105'],
])('%s is %s', (text, digits) => expect(parseChineseNumerals(text)).toBe(digits))

test('a numeral has one value for every reader', () => {
  expect(['一', '两', '十', '二十一', '一百', '一百零五', '三年', '一一', ''].map(numeralValue)).toEqual([
    1, 2, 10, 21, 100, 105, 0, 0, 0,
  ])
})
