/*
 * Exercises the readers of raw model replies: picking a fenced block, splitting the knowledge-map
 * reply into summary and outline, and cutting a looping tail off a transcript. The map cases build
 * their replies from the same summary and outline, so that different wrappings must give one
 * result. The loop cases build runs of lines around the thresholds of 8 and 40 that the finish
 * reason selects.
 */
import { describe, expect, test } from 'vitest'
import { extractFenced, loopKey, readMapReply, trimTailRepetition } from './reply'

const F = '```'
const repeat = (count: number, line: (i: number) => string) =>
  Array.from({ length: count }, (_, i) => line(i))

test('a strict block needs its language and its end', () => {
  // The upper-case tag still matches, and of two closed blocks the first is taken.
  expect(extractFenced(`好的\n${F}HTML\n<p>1</p>\n${F}\n${F}html\n2\n${F}`, 'html')).toBe('<p>1</p>')
  expect(extractFenced(`${F}html\n<p>1</p>`, 'html')).toBeNull()
  expect(extractFenced('', 'html')).toBeNull()
})

const OUTLINE = '- 力\n  - 功'
const MAP = `${F}markmap\n${OUTLINE}\n${F}`
const SUMMARY = '考查力与功。\n难度中等。'

test.each([
  ['as asked', `第一块：作业内容总结\n${SUMMARY}\n\n第二块：知识点思维导图\n${MAP}`],
  ['with headings', `## 第一块：作业内容总结\n\n${SUMMARY}\n\n## 第二块：知识点思维导图\n\n${MAP}`],
  ['in bold', `好的！\n**第一块：作业内容总结**\n${SUMMARY}\n**第二块：知识点思维导图**\n${MAP}`],
  ['in brackets', `【第一块】作业内容总结：${SUMMARY}\n【第二块】\n${MAP}`],
  ['with a title only', `### 作业内容总结\n${SUMMARY}\n### 知识点思维导图\n${MAP}`],
  ['with another tag', `第一块：作业内容总结\n${SUMMARY}\n第二块：\n${F}markdown\n${OUTLINE}\n${F}`],
  ['with settings', `${SUMMARY}\n${F}markmap\n---\nmarkmap:\n  maxWidth: 300\n---\n${OUTLINE}\n${F}`],
  ['without a fence', `第一块：作业内容总结\n${SUMMARY}\n第二块：知识点思维导图\n${OUTLINE}\n希望有帮助`],
])('the reply of the knowledge map %s splits into summary and outline', (_, reply) => {
  expect(readMapReply(reply)).toEqual({ summary: SUMMARY, knowledgeMap: OUTLINE, isCut: false })
})

test('a summary keeps the picture at its end, and the marker loses its own', () => {
  const reply = `第一块：作业内容总结\n难度中等。👍\n\n🧠 第二块：知识点思维导图\n${MAP}`
  expect(readMapReply(reply)).toEqual({ summary: '难度中等。👍', knowledgeMap: OUTLINE, isCut: false })
})

// Depth may be shown by indentation, by box characters or by Mermaid's mindmap syntax; each must
// end as the same bullet list.
test.each([
  `${F}markmap\n力\n  功\n${F}`,
  `${F}\n力\n└── 功\n${F}`,
  `${F}mermaid\nmindmap\n  root((力))\n    功\n${F}`,
])('the drawn tree %j is an outline', (reply) => expect(readMapReply(reply).knowledgeMap).toBe(OUTLINE))

test('an outline that breaks off loses its half line, and a refusal holds neither block', () => {
  // Without a closing fence the text is cut at its last line break, which removes `  - 机` and
  // leaves the two whole points.
  expect(readMapReply(`${F}markmap\n${OUTLINE}\n  - 机`)).toEqual({
    summary: '',
    knowledgeMap: OUTLINE,
    isCut: true,
  })
  expect(readMapReply('抱歉，我无法完成')).toEqual({ summary: '', knowledgeMap: '', isCut: false })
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

  // Numbered lines such as 282 and 283 share a key once the number is stripped. A lone `3` has an
  // empty key and is skipped, and up to two odd lines at the end are passed over. With two loops,
  // the first pass cuts the ten 乙 and the next pass the ten marks before them.
  test.each<[string, string[], string[]]>([
    ['equal lines', ['题干', ...same(380)], ['题干']],
    ['a rising question number', ['题干', ...repeat(27, (i) => `${282 + i}. ∠B=∠3`)], ['题干']],
    ['a last line that was cut off', ['题干', ...same(20), '3'], ['题干']],
    ['two further lines', ['题干', ...same(8), '甲', '乙'], ['题干']],
    ['two loops in a row', ['题干', ...same(10), ...repeat(10, () => '乙')], ['题干']],
    ['a transcript that is one loop', same(9), []],
  ])('%s', (_name, lines, kept) => {
    const trimmed = trimTailRepetition(lines.join('\n'), 'length')
    expect(trimmed).toEqual({ text: kept.join('\n'), dropped: lines.length - kept.length })
    // Trimming a second time must find nothing, since the loop search repeats until no run is
    // left.
    expect(trimTailRepetition(trimmed.text, 'length')).toEqual({ text: trimmed.text, dropped: 0 })
  })

  test('blank lines neither break a run nor count', () => {
    // Eight copies with blank lines between them reach the minimum of 8, and `dropped` counts only
    // the filled lines.
    expect(trimTailRepetition(`题干\n${same(8).join('\n\n')}\n\n`, 'length')).toEqual({
      text: '题干',
      dropped: 8,
    })
  })

  test('a line that was copied as often as homework asks stays where the model came to its end', () => {
    const copied = ['抄写：', ...same(20)].join('\n')
    for (const finish of ['stop', undefined])
      expect(trimTailRepetition(copied, finish)).toEqual({ text: copied, dropped: 0 })
    // With no finish reason the minimum is 40, so 20 copies stay and 40 go.
    expect(trimTailRepetition(['题干', ...same(40)].join('\n')).text).toBe('题干')
  })

  // Seven is one short of the minimum; three other lines at the end lie beyond the two that may be
  // skipped. Text that stays is returned untouched, trailing blanks included.
  test.each([
    ['seven equal lines', `题干\n${same(7).join('\n')}\n  \n`],
    ['equal lines inside the text', [...same(8), '甲', '乙', '丙'].join('\n')],
    ['a text of blanks', ' \n'],
  ])('%s stay as they are', (_name, text) => {
    expect(trimTailRepetition(text, 'length')).toEqual({ text, dropped: 0 })
  })
})
