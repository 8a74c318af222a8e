/*
 * Checks the path from stored entries and homework to what the room shows: outlines read into
 * lines and trees, entries filled and counted, weeks sorted into buckets, and days joined into one
 * weekly outline. The later cases go all the way round, since they turn the weekly outline into
 * mind map nodes and look up the homework from the topics of those nodes. Small builders supply
 * the data, and each case changes only the fields it is about.
 */
import { afterEach, beforeEach, describe, expect, it, test, vi } from 'vitest'
import type { AssignmentMap } from '../../common/records/assignment'
import type { KbEntry } from '../../common/records/study'
import { readOutline } from '../rich/mindmap/readOutline'
import { toMindNodes } from '../rich/outline'
import { kbSubjectCounts, kbViewEntries } from './entries'
import { outlineTree, parseOutlineLines } from './outlineTree'
import { dayResolver, weeklyMapMarkdown, type WeeklyMapDay } from './weeklyMap'
import { kbDayLabel, kbWeekBuckets, periodText, pickKbWeek, weekRangeLabel } from './weeks'

/**
 * Has a usable map and no sources by default, so a case must blank the map to see it filled from
 * homework.
 */
const entry = (id: string, more: Partial<KbEntry> = {}): KbEntry => ({
  id,
  subject: '数学',
  scope: 'day',
  period: '2026-03-04',
  title: id,
  sourceIds: [],
  knowledgeMap: `- ${id}\n  - 点`,
  lessonPlan: '',
  createdAt: 1,
  ...more,
})
/**
 * Subject and date differ from those of entry, so a result shows which of the two it was made
 * from.
 */
const homework = (id: string, knowledgeMap: string): AssignmentMap => ({
  id,
  subject: '物理',
  date: '2026-03-05',
  title: id,
  createdAt: 7,
  board: { knowledgeMap },
})

describe('an outline', () => {
  it('is read by its headings and items alone', () => {
    // The fence and the plain sentence leave no line. The tab counts as two blanks, which puts y
    // one level below x. The heading B starts the indents afresh, so z is at level 3 + 1 = 4,
    // while x at level 2 is still open and stays in the path.
    const lines = parseOutlineLines('```markmap\r\n# A \n说明\n- x\n\t- y\n### B\n1) z\n```')
    expect(lines).toEqual([
      { kind: 'heading', level: 1, text: 'A', path: [] },
      { kind: 'item', level: 2, text: 'x', path: ['A'] },
      { kind: 'item', level: 3, text: 'y', path: ['A', 'x'] },
      { kind: 'heading', level: 3, text: 'B', path: ['A', 'x'] },
      { kind: 'item', level: 4, text: 'z', path: ['A', 'x', 'B'] },
    ])
    expect(parseOutlineLines('只有\n几句话')).toEqual([])
  })

  // In the table below, a heading whose plain text is empty takes what stands under it along, and
  // a level that was jumped to is left out. With the default depth of 3, anything below the third
  // level goes too.
  const leaf = (text: string) => ({ text, children: [] })
  test.each([
    ['只有一段话', { root: '', children: [] }],
    ['# A\n- x\n  - y', { root: 'A', children: [{ text: 'x', children: [leaf('y')] }] }],
    ['# A\n# B', { root: 'A', children: [leaf('A'), leaf('B')] }],
    ['# A\n## ** **\n### 里面\n## C', { root: 'A', children: [leaf('C')] }],
    ['# A\n## <b></b>\n### 里面\n## C', { root: 'A', children: [leaf('C')] }],
    [
      '# A\n### 跳级\n## B\n### C\n#### 太深',
      { root: 'A', children: [{ text: 'B', children: [leaf('C')] }] },
    ],
    ['# A\n- 当 x<5 且 y>3 时 <b>成立</b>', { root: 'A', children: [leaf('当 x<5 且 y>3 时 成立')] }],
  ])('%j as a tree', (text, tree) => expect(outlineTree(text)).toEqual(tree))
})

describe('the entries that are shown', () => {
  it('are the stored ones, filled from the homework, and those that were never stored', () => {
    // Each homework takes another way: a1 fills a blank entry, a2 belongs to an entry with a map
    // of its own, a3 has only a blank map and gives nothing, and a4 is covered by the week.
    const maps = [homework('a1', '新图'), homework('a2', '图二'), homework('a3', ' '), homework('a4', '图四')]
    // The outdated field must disappear while the entry keeps its own map, not the one of a2.
    const retired = { ...entry('kb-x', { sourceIds: ['a2'] }), knowledgeMapDetailed: '旧' }
    const week = entry('w', { scope: 'week', sourceIds: ['a4'], knowledgeMap: '' })
    const shown = kbViewEntries(maps, [entry('kb-a1', { knowledgeMap: ' ' }), retired, week])
    expect(shown).toEqual([
      entry('kb-a1', { knowledgeMap: '新图' }),
      entry('kb-x', { sourceIds: ['a2'] }),
      // What a merged map was made of counts as covered.
      week,
    ])
    expect(kbViewEntries([homework('a5', '图')], [])).toMatchObject([
      {
        id: 'kb-a5',
        scope: 'day',
        period: '2026-03-05',
        sourceIds: ['a5'],
        knowledgeMap: '图',
        createdAt: 7,
      },
    ])
  })

  it('are counted by subject, those without one last', () => {
    const of = (subject: string, count: number) =>
      Array.from({ length: count }, (_, i) => entry(`${i}`, { subject }))
    // The blank subject is counted as 未分科 and 数学 loses its trailing blank. The week entry is 数学 as
    // well, yet the count stays 2 because only days are counted.
    const all = [
      ...of(' ', 5),
      ...of('英语', 1),
      ...of('数学 ', 2),
      ...of('地理', 1),
      entry('w', { scope: 'week' }),
    ]
    // 未分科 comes last in spite of its 5. The tie between the two subjects with one day is settled
    // by the Chinese sort order.
    expect(kbSubjectCounts(all).map(({ subject, count }) => subject + count)).toEqual([
      '数学2',
      '地理1',
      '英语1',
      '未分科5',
    ])
  })
})

describe('the weeks', () => {
  // Months count from 0, so this is 11 March 2026, in the week that starts on Monday the 9th.
  beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 2, 11) }))
  afterEach(() => vi.useRealTimers())

  it('always hold the current and the selected one', () => {
    expect(kbWeekBuckets([])).toEqual([{ from: '2026-03-09', to: '2026-03-15', count: 0 }])
    // The 8th is the Sunday of the week from the 2nd, so both real dates fall into one bucket. The
    // two unreadable ones add nothing, and the selected 18 February brings in its week with a
    // count of 0.
    const weeks = kbWeekBuckets(['2026-03-08', ' 2026-03-02 ', '上周', '2026-99-99'], 8, '', '2026-02-18')
    expect(weeks.map(({ from, count }) => [from, count])).toEqual([
      ['2026-03-09', 0],
      ['2026-03-02', 2],
      ['2026-02-16', 0],
    ])
    expect(kbWeekBuckets(['2026-03-08'], 0)).toHaveLength(1)
    // Without a choice the empty current week is passed over for the newest one with homework; a
    // chosen week is kept even with a count of 0.
    expect([pickKbWeek(weeks, ''), pickKbWeek(weeks, '2026-02-16'), pickKbWeek([], '')]).toEqual([
      '2026-03-02',
      '2026-02-16',
      '',
    ])
    expect(pickKbWeek(kbWeekBuckets([]), '')).toBe('2026-03-09')
  })

  test.each([
    ['2026-03-02', '2026-03-08', '3月2日-3月8日'],
    ['2025-12-29', '2026-01-04', '2025年12月29日-2026年1月4日'],
    ['', '2026-03-08', '2026-03-08'],
  ])('%s to %s is called %s', (from, to, label) => expect(weekRangeLabel(from, to)).toBe(label))

  it('have texts for outlines', () => {
    expect([periodText('a', 'b'), periodText('a', 'a'), periodText('a', ''), periodText('', '')]).toEqual([
      'a ~ b',
      'a',
      'a',
      '',
    ])
    expect([kbDayLabel('2026-03-02'), kbDayLabel(' 周一 ')]).toEqual(['03/02', '周一'])
  })
})

describe('the outline of a week', () => {
  const day = (id: string, map: string, title = id): WeeklyMapDay => ({ id, date: '2026-03-04', title, map })
  const range = { subject: ' 物理 ', from: '2026-03-02', to: '2026-03-08' }

  it('puts the days one after the other, with numbers of its own', () => {
    // Old numbers give way to new ones: 三、 becomes 二、 and 2) becomes 1、. A heading that is nothing
    // but a number stays as it is, and so does 3.14, which belongs to the text.
    const map = '# 力\n## 力的作用\n## 三、力的合成\n### 2) 同向相加\n### 3.\n### 3.14 不是编号\n#### 太细'
    // The second day has neither heading nor item, so it is the one skipped. The blank title of
    // the third is replaced by 未命名作业.
    const days = [day('a', map, ' 力学练习 '), day('b', '没有大纲'), day('c', '- 题\n  - 1、点', ' ')]
    expect(weeklyMapMarkdown(days, range)).toEqual({
      code: [
        '# 物理 · 2026-03-02 ~ 2026-03-08',
        '## 03/04 力学练习',
        '### 一、力的作用',
        '### 二、力的合成',
        '#### 1、同向相加',
        '#### 3.',
        '#### 3.14 不是编号',
        '## 03/04 未命名作业',
        '### 一、1、点',
      ].join('\n'),
      used: 2,
      skipped: 1,
    })
    expect(weeklyMapMarkdown([], { subject: '', from: '', to: '' }).code).toBe('# 本周')
  })

  it('is not spoilt by a day that was written as a drawn tree or got stuck', () => {
    // The branch signs give the levels here, and the stray one inside a text is dropped, which
    // leaves two blanks.
    const drawn = '内能\n├─ 做功\n│  └─ 压缩 └ 气体\n└─ 热传递'
    // Twenty equal items must shrink to one heading, and the day after them must still arrive.
    const stuck = ['# 题', ...Array.from({ length: 20 }, () => '- 同一句话说了一遍又一遍')].join('\n')
    const { code } = weeklyMapMarkdown([day('a', drawn), day('b', stuck), day('c', '# 声\n- 音调')], range)
    expect(code.split('\n')).toEqual([
      '# 物理 · 2026-03-02 ~ 2026-03-08',
      '## 03/04 a',
      '### 一、做功',
      '#### 1、压缩  气体',
      '### 二、热传递',
      '## 03/04 b',
      '### 一、同一句话说了一遍又一遍',
      '## 03/04 c',
      '### 一、音调',
    ])
  })

  it('tells homework with the same title apart', () => {
    // All but the second read 练习 once blanks and markup are gone. As （2） is already taken by a
    // real title, the other two have to become （3） and （4）.
    const days = ['练习', '练习（2）', ' 练习', '**练习**'].map((title, at) =>
      day(`a${at}`, '# 题\n- 点', title),
    )
    const { tree } = readOutline(weeklyMapMarkdown(days, range).code)
    const topics = toMindNodes(tree!, undefined, 0, -1, true).children!.map(({ topic }) => topic)
    expect(topics).toEqual(['03/04 练习', '03/04 练习（2）', '03/04 练习（3）', '03/04 练习（4）'])
    // The resolver gets only the days, not the outline, so it must arrive at the same distinct
    // names by itself.
    expect(topics.map(dayResolver(days))).toEqual(['a0', 'a1', 'a2', 'a3'])
  })

  it('knows the homework behind every heading that the map draws', () => {
    // Markup, formulas, line breaks and leading numbers can all change between a title and its
    // drawn topic, and the lookup has to survive that.
    const titles = [
      '《背影》 课内阅读',
      '**重点** [练习](x)  第 2 页 & 3 页',
      '解 $x<5$ 和 $\\frac{1}{2}*3*4$',
      '# 1. 复习 <b>必做</b>',
      '抄写\n单词',
      '- 5 以内的减法',
    ]
    const days = titles.map((title, at) => day(`a${at}`, '# 题\n- 点', title))
    const { tree } = readOutline(weeklyMapMarkdown(days, range).code)
    const headings = toMindNodes(tree!, undefined, 0, -1, true).children!
    const find = dayResolver([...days, day('空', '没有大纲')])
    expect(headings.map(({ topic }) => find(topic))).toEqual(days.map(({ id }) => id))
    // Only the headings of days lead to homework. A topic further down finds none, nor does a day
    // that was skipped for want of an outline.
    expect([find('一、点'), find('03/04 空')]).toEqual([undefined, undefined])
  })
})
