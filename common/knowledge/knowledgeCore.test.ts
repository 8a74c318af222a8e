/*
 * Checks the steps of a merge on both sides of the model's reply. pickMergeSources chooses the day
 * entries, buildMergeInput fits their blocks into the budget, parseMergeOutput finds the map in a
 * reply, and mergedEntry builds what gets stored. The steps are tested apart, with input made by
 * hand, and blockOf serves both to size that input and to build the expected text.
 */
import { expect, it, test } from 'vitest'
import type { KbEntry } from '../records/study'
import { blockOf, buildMergeInput, mergedEntry, parseMergeOutput, pickMergeSources } from './knowledgeCore'

const entry = (period: string, more: Partial<KbEntry> = {}): KbEntry => ({
  id: `kb-${period}`,
  subject: '数学',
  scope: 'day',
  period,
  title: '练习',
  sourceIds: [`a-${period}`],
  knowledgeMap: '- 图',
  lessonPlan: '',
  createdAt: 1,
  ...more,
})
/** An entry whose block has exactly so many characters. */
const long = (period: string, length: number) => {
  // With an empty map the block has 23 characters here, its line break included, so a length of
  // 100 leaves 77 for the map. A length below 23 would make repeat throw.
  const head = blockOf(entry(period, { knowledgeMap: '' })).length
  return entry(period, { knowledgeMap: '点'.repeat(length - head) })
}
const periods = (entries: KbEntry[]) => entries.map(({ period }) => period)

it('picks the days of the subject and range, oldest first', () => {
  const entries = [
    entry('2026-03-06'),
    entry('2026-03-02'),
    entry('2026-03-03', { subject: '数学 ' }),
    entry('2026-03-04', { scope: 'week' }),
    entry('2026-03-05', { knowledgeMap: ' ' }),
    entry('2026-03-09'),
  ]
  // Only the subject asked for is trimmed: the entry stored with a blank behind its subject drops
  // out here, but counts below, where no subject is given.
  expect(periods(pickMergeSources(entries, { subject: ' 数学 ', to: '2026-03-08' }))).toEqual([
    '2026-03-02',
    '2026-03-06',
  ])
  expect(periods(pickMergeSources(entries, { from: '2026-03-03' }))).toEqual([
    '2026-03-03',
    '2026-03-06',
    '2026-03-09',
  ])
})

// The budget is the default of 10,000. The newest block is taken even with 12,000. One that
// doesn't fit is skipped without ending the search: 6000 + 5000 is too much, 6000 + 3000 is not.
// Exactly 10,000 still fits, as the blank lines between blocks aren't counted.
test.each([
  [[12_000, 100], [1], [2]],
  [[6000, 5000, 3000], [1, 3], [2]],
  [[6000, 4000], [1, 2], []],
  [[6000, 4001], [1], [2]],
])('of blocks of %j characters, newest first, it takes %j', (lengths, taken, left) => {
  const entries = lengths.map((length, at) => long(`2026-03-0${9 - at}`, length))
  const of = (places: number[]) => places.map((place) => entries[place - 1]!)
  const { text, used, dropped } = buildMergeInput(entries)
  // The used entries come out oldest first, the dropped ones newest first.
  expect([used, dropped]).toEqual([of(taken).reverse(), of(left)])
  expect(text).toBe(of(taken).reverse().map(blockOf).join('\n\n'))
})

const MAP = '# 数学\n## 方程\n- 移项\n  1. 要变号'
// Two headings or one indented point make a map, so a lone title over flat points gives null. A
// block labelled markmap wins over other blocks.
test.each([
  ['a bare map', MAP, MAP],
  ['a polite one', `好的，这是总图谱：\n\`\`\`markmap\n${MAP}\n\`\`\`\n希望对你有帮助。`, MAP],
  ['one after another block', `\`\`\`text\n说明\n\`\`\`\n- 先看\n\`\`\`markmap\n${MAP}\n\`\`\``, MAP],
  ['a fence left open', `\`\`\`\r\n${MAP}\n`, MAP],
  ['words around it', `整理好了\n${MAP}\n祝学习进步`, MAP],
  ['words in it', '# 数学\n一句话\n## 方程', '# 数学\n一句话\n## 方程'],
  ['a list', '好的：\n- 数学\n  - 方程\n  - 函数', '- 数学\n  - 方程\n  - 函数'],
  ['a fenced list', '1. 说明\n```\n- 数学\n\t- 方程\n```', '- 数学\n\t- 方程'],
  ['JSON', '```json\n["数学", ["方程", "移项"], "函数",]\n```', '- 数学\n  - 方程\n    - 移项\n  - 函数'],
  [
    'JSON with names',
    '{"title": "数学", "children": [{"title": "方程", "points": ["移项"]}, {"函数": ["图象"]}]}',
    '- 数学\n  - 方程\n    - 移项\n  - 函数\n    - 图象',
  ],
  ['a lone title', '# 数学\n- 移项\n- 变号', null],
  ['no map', '抱歉，我没有看到图谱。', null],
  ['nothing', ' \n', null],
])('%s', (_, reply, map) => expect(parseMergeOutput(reply)).toBe(map))

test.each([
  [
    { subject: '数学', from: '2026-03-02', to: '2026-03-08' },
    '数学',
    '2026-03-02 ~ 2026-03-08',
    '数学总图谱',
  ],
  [{ from: '2026-03-02', to: '2026-03-02', scope: 'month' }, '全部', '2026-03-02', '全部学科总图谱'],
  [{ scope: 'day', title: ' 期中 ' }, '全部', '', '期中'],
])('%j is stored under an id of its own', (options, subject, period, title) => {
  // Without source ids, an entry is listed under its own id.
  const used = [entry('2026-03-02'), entry('2026-03-03', { sourceIds: [] })]
  const { id, scope, ...merged } = mergedEntry(options, used, MAP, 5)
  expect(merged).toEqual({
    subject,
    period,
    title,
    sourceIds: ['a-2026-03-02', 'kb-2026-03-03'],
    knowledgeMap: MAP,
    lessonPlan: '',
    createdAt: 5,
  })
  const { subject: name = 'all', from = 'x', to = 'y' } = options as Record<string, string>
  // A day is no scope for a merge and falls back to week, so the last case gets
  // kb-merge-week-all-x-y.
  expect([id, scope]).toEqual([
    `kb-merge-${scope}-${name}-${from}-${to}`,
    'scope' in options && options.scope === 'month' ? 'month' : 'week',
  ])
})
