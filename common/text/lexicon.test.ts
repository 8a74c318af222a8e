/*
 * Runs a small word table over texts to check which entry wins, where it stands and what is left
 * between.
 */
import { expect, test } from 'vitest'
import { lexicon, withGaps } from './lexicon'

const find = lexicon(`
learn  背 背*课
-      背影 ^背书包
copy   抄 p#
other  手抄报 第#页
`)

// In 背得很长很长的一课 seven characters part 背 from 课, one more than `*` covers, so 背 alone is found.
test.each([
  ['先抄写再背诵', 'copy:抄@1 learn:背@4'],
  ['读《背影》，做手抄报', 'other:手抄报@7'],
  ['背书包去背第三课', 'learn:背第三课@4'],
  ['背得很长很长的一课', 'learn:背@0'],
  ['抄 P12 和第 三十 页', 'copy:抄@0 copy:P12@2 other:第 三十 页@7'],
  ['mp3', ''],
])('in %j the table finds %j', (text, found) =>
  expect(
    find(text)
      .map(({ kind, text: word, at }) => `${kind}:${word.trim()}@${at}`)
      .join(' '),
  ).toBe(found),
)

test('letters between the words are told from signs', () => {
  const text = '先抄，背吧'
  expect(withGaps(text, find(text)).map(({ kind, text }) => kind + text)).toEqual([
    '?先',
    'copy抄',
    'learn背',
    '?吧',
  ])
})
