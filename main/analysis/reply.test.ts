import { describe, expect, test } from 'vitest'
import {
  extractFenced,
  extractFencedLoose,
  loopKey,
  parseAnalyzeBoardPartial,
  trimTailRepetition,
} from './reply'

const F = '```'
const repeat = (count: number, line: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => line(i))

test('a strict block needs its language and its end', () => {
  expect(extractFenced(`好的\n${F}HTML\n<p>1</p>\n${F}\n${F}html\n2\n${F}`, 'html')).toBe('<p>1</p>')
  expect(extractFenced(`${F}html\n<p>1</p>`, 'html')).toBeNull()
  expect(extractFenced('', 'html')).toBeNull()
})

test.each([
  ['closed', `${F}html\n<p>1</p>\n${F}`, 'html', '<p>1</p>', 'strict'],
  [
    'cut off',
    `${F}html\n<style>p{}</style>\n<h2>第 1 题</h2>`,
    'html',
    '<style>p{}</style>\n<h2>第 1 题</h2>',
    'open-not-closed',
  ],
  ['without a tag', `看这里\n${F}  \n<table></table>\n${F}`, 'html', '<table></table>', 'bare-fence'],
  ['without a fence', '好的\n<!DOCTYPE html><p>1', 'html', '好的\n<!DOCTYPE html><p>1', 'raw'],
  ['a refusal', '抱歉，我无法完成', 'html', '', ''],
  ['a bare outline', '1、力\n2、功', 'markmap', '1、力\n2、功', 'raw'],
  ['bare JSON', '{"segments":[]}', 'json', '', ''],
])('the lenient reader takes a reply that is %s', (_name, reply, language, text, how) => {
  expect(extractFencedLoose(reply, language)).toEqual({ text, how })
})

describe('the reply of the knowledge map', () => {
  const map = `${F}markmap\n- 力\n  - 功\n${F}`

  test('splits into summary and outline', () => {
    const reply = `第一块：作业内容总结\n考查力与功。\n难度中等。\n\n第二块：知识点思维导图\n${map}`
    expect(parseAnalyzeBoardPartial(reply)?.board).toEqual({
      summary: '考查力与功。\n难度中等。',
      knowledgeMap: '- 力\n  - 功',
      lessonPlan: '',
    })
  })

  test('has no summary without its marker, and is nothing without either block', () => {
    expect(parseAnalyzeBoardPartial(`总结一下\n${map}`)?.board.summary).toBe('')
    expect(parseAnalyzeBoardPartial('总结一下')).toBeNull()
    expect(parseAnalyzeBoardPartial(' ')).toBeNull()
  })
})

test.each([
  ['282. ∠B=∠3', '∠B=∠3'],
  ['（12）　对 顶角', '对顶角'],
  ['(7)、x', 'x'],
  ['[批改] 3分', '[批改]3分'],
  ['31', ''],
])('the loop key of %s', (line, key) => {
  expect(loopKey(line)).toBe(key)
})

describe('the looping tail of a transcript', () => {
  const same = (count: number) => repeat(count, () => '[批改] 3分')

  test.each<[string, string[], string[]]>([
    ['equal lines', ['题干', ...same(380)], ['题干']],
    ['a rising question number', ['题干', ...repeat(27, (i) => `${282 + i}. ∠B=∠3`)], ['题干']],
    ['a last line that was cut off', ['题干', ...same(20), '3'], ['题干']],
    ['two further lines', ['题干', ...same(8), '甲', '乙'], ['题干']],
    ['two loops in a row', ['题干', ...same(10), ...repeat(10, () => '乙')], ['题干']],
    ['a transcript that is one loop', same(9), []],
  ])('%s', (_name, lines, kept) => {
    const trimmed = trimTailRepetition(lines.join('\n'))
    expect(trimmed).toEqual({ text: kept.join('\n'), dropped: lines.length - kept.length })
    expect(trimTailRepetition(trimmed.text)).toEqual({ text: trimmed.text, dropped: 0 })
  })

  test('blank lines neither break a run nor count', () => {
    expect(trimTailRepetition(`题干\n${same(8).join('\n\n')}\n\n`)).toEqual({ text: '题干', dropped: 8 })
  })

  test.each([
    ['seven equal lines', `题干\n${same(7).join('\n')}\n  \n`],
    ['equal lines inside the text', [...same(8), '甲', '乙', '丙'].join('\n')],
    ['a text of blanks', ' \n'],
  ])('%s stay as they are', (_name, text) => {
    expect(trimTailRepetition(text)).toEqual({ text, dropped: 0 })
  })
})
