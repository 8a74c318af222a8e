/*
 * Checks how stored or typed subjects and types become codes, labels, icons and picker choices,
 * including values that no dictionary entry knows.
 */
import { expect, it, test } from 'vitest'
import {
  canonicalTypeId,
  DEFAULT_SUBJECTS,
  effectiveSubjects,
  moveItem,
  subjectOptions,
  typeIconOf,
  typeLabelOf,
  typeOptions,
} from './dictionary'

/**
 * The code is the same in every row because canonicalTypeId, typeLabelOf and typeIconOf look at id
 * and label alone.
 */
const row = (id: string, label: string) => ({ id, label, code: 'paper' })

test.each([
  [' ', ''],
  ['paper_12', 'paper'],
  ['练习', 'paper'],
  ['朗读', 'reading'],
  [' 手工 ', '手工'],
  ['x1', 'recite'],
  ['每日背诵', 'recite'],
])('the type "%s" is handled as "%s"', (value, code) =>
  expect(canonicalTypeId(value, [row('x1', '背诵'), row('recite', '每日背诵')])).toBe(code),
)

test.each([
  ['', '其他', '📌'],
  ['recite', '背诵', '🗣️'],
  ['paper_2', '🎯错题重做', '🎯'],
  ['paper_3', 'paper_3', '📌'],
])('the type "%s" reads %s %s', (type, label, icon) => {
  // 'paper_3' is absent from this list, so it reads as its bare id with the fallback icon, not as
  // a paper.
  const types = [row('paper_2', '🎯错题重做')]
  expect([typeLabelOf(type, types), typeIconOf(type, types)]).toEqual([label, icon])
})

it('never leaves a picker without choices, nor without the current one', () => {
  expect(effectiveSubjects([' 数学', '数学', '', null])).toEqual(['数学'])
  expect(effectiveSubjects([])).toEqual(DEFAULT_SUBJECTS)
  expect(subjectOptions(['数学'], '书法')).toEqual(['书法', '数学'])
  expect(typeOptions([row('paper', '试卷')], '背诵')[0]).toEqual({
    id: 'recite',
    label: '背诵',
    code: 'recite',
  })
  // An empty list falls back to the seven built-in types, which include 'paper', so no extra row
  // is put in front.
  expect(typeOptions([], 'paper')).toHaveLength(7)
})

it('moves a row, unless it would leave the list', () => {
  const list = ['a', 'b', 'c']
  expect(moveItem(list, 0, 1)).toEqual(['b', 'a', 'c'])
  // toBe checks identity: a move to index -1 or 3 hands back the very same array, not a copy.
  expect(moveItem(list, 0, -1)).toBe(list)
  expect(moveItem(list, 2, 1)).toBe(list)
})
