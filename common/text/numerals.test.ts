import { expect, test } from 'vitest'
import { parseChineseNumerals } from './numerals'

test.each([
  ['十', '10'],
  ['十五题', '15题'],
  ['二十五', '25'],
  ['一百 零五', '105'],
])('%s is %s', (text, digits) => expect(parseChineseNumerals(text)).toBe(digits))
