/*
 * Checks typeInWords against two lists of types, both made from what effectiveAssignTypes gives
 * for an empty list. One has a renamed type and three added ones with names of their own; the
 * other gives the type other the label 作业, a word that many messages contain. The cases pair texts
 * with the id that must come out.
 */
import { expect, test } from 'vitest'
import { effectiveAssignTypes } from '../assignment/dictionary'
import { typeInWords } from './typeInWords'

const types = effectiveAssignTypes([]).map((type) =>
  type.id === 'preview' ? { ...type, label: '复习' } : type,
)
/**
 * The added labels try how names are cut: the icon goes, the space goes so that 英语听写 is found, and
 * the slash gives 单元卷 and 周测.
 */
const family = [
  ...types,
  { id: 'copy_2', label: '🎧听写', code: 'copy' },
  { id: 'copy_3', label: '英语 听写', code: 'copy' },
  { id: 'paper_2', label: '单元卷/周测', code: 'paper' },
]

test.each([
  ['复习第五课', 'preview'],
  ['语文听写', 'copy_2'],
  ['英语听写', 'copy_3'],
  ['做一张周测', 'paper_2'],
  ['默写词语，明天预习', 'copy'],
  // The names that every family has are read by their meaning.
  ['阅读理解两篇', 'paper'],
  ['抄写生字', 'copy'],
  ['把书包整理好', 'other'],
])('%s is of the type %s', (text, type) => expect(typeInWords([text], family)).toBe(type))

test('a name that stands in nearly every message tells the type only where nothing else does', () => {
  const named = types.map((type) => (type.id === 'other' ? { ...type, label: '作业' } : type))
  const typesOf = (...texts: string[]) => typeInWords(texts, named)
  expect(typesOf('语文作业：', '背《秋思》', '语文作业：背《秋思》')).toBe('recite')
  expect(typesOf('', '把单词抄四遍', '把单词抄四遍，明天交作业')).toBe('copy')
  expect(typesOf('', 'Scratch编程作业')).toBe('other')
  // What is done later isn't what is done now.
  expect(typeInWords(['', '把单词抄四遍', '把单词抄四遍，明天听写'], family)).toBe('copy')
})

test('whatever the order of the list, only its own name means a further type', () => {
  expect(typeInWords(['抄写生字'], family.toReversed())).toBe('copy')
})
