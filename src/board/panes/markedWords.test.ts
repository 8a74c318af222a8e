/*
 * Checks that a text turned into its field form, edited there and turned back differs from the
 * stored text by that edit alone.
 */
import { expect, test } from 'vitest'
import { fromField, inField } from './markedWords'

const TEXT = '1. 写出加点词的近义词。\n妈妈<u>立刻</u>赶到学校，<u>气喘吁吁</u>的。'

test.each([
  ['a change beside them', '学校', '医院', TEXT.replace('学校', '医院')],
  ['a word put right', '立刻', '立即', TEXT.replace('立刻', '立即')],
  ['another word marked', '赶到', '〖赶到〗', TEXT.replace('赶到', '<u>赶到</u>')],
  ['one sign deleted', '〖立刻', '立刻', TEXT.replace('<u>立刻</u>', '立刻')],
])('underlined words in the field: %s', (_, was, is, stored) => {
  expect(inField(TEXT)).not.toContain('<')
  // In the last row the 〗 left without its partner must vanish from the stored text too.
  expect(fromField(inField(TEXT).replace(was, is), TEXT)).toBe(stored)
})

test('a text with such signs of its own stays as it is', () => {
  for (const text of ['〖例1〗求 x', `〖例1〗${TEXT}`]) expect(fromField(inField(text), text)).toBe(text)
})
