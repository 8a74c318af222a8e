/*
 * Pins down how outlines are repaired, trimmed and turned into mind-map nodes. Tables of cases
 * feed whole texts through the normalizer and the trimmer, with the trimmer's inputs built to sit
 * just inside or outside its limits. The last cases check the shared-prefix helper on surrogate
 * pairs, and ids, numbering and counts on one small tree.
 */
import { describe, expect, it } from 'vitest'
import {
  commonPrefix,
  countLeaves,
  countNodes,
  normalizeOutline,
  toMindNodes,
  trimDegenerateOutline,
} from './outline'

describe('normalizeOutline', () => {
  // Depth in a drawn tree comes from the column of the branch glyph, and the least depth is then
  // subtracted from all. With a title last, the branches stay at depth 1 and the title is 0;
  // without one, both branches move from 1 to 0.
  it.each([
    [
      'a drawn tree',
      '知识结构\n├── 力\n│   ├── 定义\n│   └── 三要素\n└── 运动',
      '- 知识结构\n  - 力\n    - 定义\n    - 三要素\n  - 运动',
    ],
    ['a drawn tree with its title last', '├─ 力\n└─ 运动\n小结', '  - 力\n  - 运动\n- 小结'],
    ['a drawn tree without a title', '├─ 力\n└─ 运动', '- 力\n- 运动'],
    ['a JSON array', '["知识", "A", ["B", "b1", "b2"]]', '- 知识\n  - A\n  - B\n    - b1\n    - b2'],
    ['a JSON array with slips', '["知识", [“A”, "b1"], // 完\n]', '- 知识\n  - A\n    - b1'],
    ['a JSON array that breaks off', '["知识", "A", ["B", "b1", "b', '- 知识\n  - A\n  - B\n    - b1'],
    ['a JSON title alone', '["知识"]', '["知识"]'],
    ['a title in brackets', '[注] 力\n- 定义', '- [注] 力\n  - 定义'],
    [
      'branches without a title',
      '一、重点字词\n- 走：跑\n二、古今异义\n- 妻子',
      '- 一、重点字词\n  - 走：跑\n- 二、古今异义\n  - 妻子',
    ],
    ['plain ones', '字词：\n- 走：跑\n句子：\n- 比喻', '- 字词：\n  - 走：跑\n- 句子：\n  - 比喻'],
    [
      'a title above items of its own',
      '《春》\n- 作者：朱自清\n一、字词\n- 酝酿',
      '- 《春》\n  - 作者：朱自清\n  - 一、字词\n    - 酝酿',
    ],
    [
      'a plain title above bold branches',
      '《春》\n- 作者：朱自清\n**字词**\n- 酝酿\n**句子**\n- 比喻',
      '- 《春》\n  - 作者：朱自清\n  - **字词**\n    - 酝酿\n  - **句子**\n    - 比喻',
    ],
    ['settings', '---\nmarkmap:\n  maxWidth: 300\n---\n# 力\n- 定义', '- 力\n  - 定义'],
    ['a map between rules', '---\n# 力\n- 定义\n---\n', '- 力\n  - 定义'],
    ['other separators of lines', '- 力\n  - 大小\u2028方向', '- 力\n  - 大小  方向'],
    ['no outline', '力是物体间的作用。\n它有三要素。', '力是物体间的作用。\n它有三要素。'],
    ['other line ends and tabs', '- 力\r\n\t- 定义\r- 运动', '- 力\n  - 定义\n- 运动'],
  ])('reads %s', (_, text, outline) => expect(normalizeOutline(text)).toBe(outline))
})

describe('trimDegenerateOutline', () => {
  const lead = '唐宋八大家之一：'
  // The last number jumps from 5 to 10 on purpose: four of the five steps are still 1, so the run
  // counts on, and all but its first two lines go.
  const six = ['例 1', '例 2', '例 3', '例 4', '例 5', '例 10'].map((tail) => `- 功的计算公式的应用${tail}`)
  // The lead is exactly eight characters, the part compared as it stands, so the names fall into
  // the rest and keep the lines unlike.
  const writers = ['韩愈', '柳宗元', '欧阳修', '苏洵', '苏轼', '苏辙', '王安石', '曾巩'].map(
    (name) => `- ${lead}${name}`,
  )
  // These lines are alike once the year is masked, but only two of the seven steps (1894 to 1895,
  // 1911 to 1912) are 1, less than half, so nothing is dropped.
  const years = [1840, 1842, 1894, 1895, 1900, 1911, 1912, 1919].map(
    (year) => `- 中国近代史的大事：${year} 年`,
  )
  const times = (count: number, line: string) => Array.from({ length: count }, () => line)
  // Eight identical long items meet both rules: the first would keep two lines, the second keeps
  // one, and the union drops 7. Items under eight characters have no alike key, so only the rule
  // for eight identical lines can catch them. In the times tables the digit lies within the first
  // eight characters, which are never masked.
  it.each<[string, string[], number]>([
    ['six items that only count on', six, 4],
    ['eight that differ in a name', writers, 0],
    ['eight that differ in a year', years, 0],
    ['five of them', six.slice(0, 5), 0],
    ['the times tables', [...'23456789'].map((digit) => `- ${digit} 的乘法口诀怎么背`), 0],
    ['six and an unrelated one', [...six, '- 压强'], 4],
    ['two halves around a nested item', [...six.slice(0, 3), '  - 例题', ...six.slice(3)], 0],
    ['seven identical items', times(7, '- 一二三四五六七八九'), 5],
    ['eight identical items', times(8, '- 一二三四五六七八九'), 7],
    ['eight short identical items', times(8, '- 功'), 7],
    ['seven short identical items', times(7, '- 功'), 0],
    ['characters of two units', times(7, '- 😀😀😀😀'), 0],
    ['identical plain lines', times(9, '一二三四五六七八九'), 0],
  ])('%s', (_, lines, dropped) => {
    const text = lines.join('\n')
    const trimmed = trimDegenerateOutline(text)
    expect(trimmed.dropped).toBe(dropped)
    expect(trimmed.text.split('\n')).toHaveLength(lines.length - dropped)
    if (!dropped) expect(trimmed.text).toBe(text)
  })

  // The run starts at the second line, and its first two items stay in place between the unrelated
  // neighbours.
  it('keeps what follows a run, and finds runs that begin later in a group', () => {
    const lines = ['- 动能', ...six, '- 势能']
    expect(trimDegenerateOutline(lines.join('\n')).text).toBe(
      ['- 动能', ...six.slice(0, 2), '- 势能'].join('\n'),
    )
  })
})

// Both emoji begin with the same surrogate, so a comparison by UTF-16 units would leave half a
// character after 力.
it('commonPrefix never cuts a character in two', () => {
  expect(commonPrefix(['力😀', '力😁'])).toBe('力')
  expect(commonPrefix([])).toBe('')
})

describe('toMindNodes', () => {
  const leaf = (content: string) => ({ content, children: [] })
  const tree = {
    content: '知识结构',
    children: [
      { content: '&#x529b;', children: [leaf('定义'), leaf('2. <b>三要素</b>')] },
      leaf('三、运动'),
      leaf('1. 功'),
    ],
  }
  it('numbers the first two levels where the model did not', () => {
    // Ids follow reading order, children before the next sibling. A topic that has a numeral
    // already keeps it, while "1. 功" on the first level still gets 三、 from its place.
    expect(toMindNodes(tree)).toEqual({
      id: 'n1',
      topic: '知识结构',
      children: [
        {
          id: 'n2',
          topic: '一、力',
          children: [
            { id: 'n3', topic: '1、定义' },
            { id: 'n4', topic: '2. 三要素' },
          ],
        },
        { id: 'n5', topic: '三、运动' },
        { id: 'n6', topic: '三、1. 功' },
      ],
    })
    // A fresh counter and index -1 repeat the defaults just to reach the last flag, which leaves
    // the topic as 力.
    expect(toMindNodes(tree, { value: 0 }, 0, -1, true).children![0]!.topic).toBe('力')
    expect([countNodes(tree), countLeaves(tree)]).toEqual([6, 4])
  })
})
