/*
 * Checks the mind map code that needs no drawn widget: matching headings and sentences to nodes,
 * naming nodes, reading outlines, the stored layout, the card height and the text of exported SVG.
 * Matching and naming run on trees built by hand, while the outline cases start from Markdown
 * text. The layout case clears `localStorage` before it reads or writes there.
 */
import { expect, describe, it } from 'vitest'
import { toMindNodes, type MindNode } from '../outline'
import { loadMindMapLayout, MINDMAP_LAYOUT_KEY, mindMapHeight } from './layout'
import { matchHeadingNode, matchSentenceNode, nodeName, pathTo } from './nodeMatch'
import { readOutline } from './readOutline'
import { addSvgViewBox, pngScale, spaceSvgGroups } from './svg'

const node = (topic: string, ...children: MindNode[]): MindNode => ({ id: topic, topic, children })

describe('what a lecture talks about', () => {
  const tree = node(
    '内能',
    node('一、改变内能的两种方式', node('1、做功'), node('2、热传递')),
    node('二、热机', node('1、热机效率'), node('2、热机的效率'), node('3、平行线的性质', node('做功'))),
  )
  // 做功 stands in the tree twice: the unnumbered node wins although it lies deeper, so it must
  // outscore 1、做功, which is visited first.
  it.each([
    ['改变内能两种方式', '一、改变内能的两种方式'],
    ['平行线的判定', undefined],
    ['内能', '内能'],
    ['做功', '做功'],
    [' ，', undefined],
  ])('heading %s', (heading, id) => expect(matchHeadingNode(tree, heading)?.id).toBe(id))

  // Both efficiency nodes fit the same sentence too closely for either to lead by 0.1, so the
  // previous node decides, if it is one of them; 2、热传递 isn't. A blank sentence returns before the
  // previous node counts.
  it.each([
    ['先看热传递是怎么回事', undefined, '2、热传递'],
    ['提高热机的效率', undefined, undefined],
    ['提高热机的效率', '1、热机效率', '1、热机效率'],
    ['提高热机的效率', '2、热传递', undefined],
    ['  ', '1、热机效率', undefined],
  ])('sentence %s after %s', (sentence, previous, id) =>
    expect(matchSentenceNode(tree, sentence, previous)?.id).toBe(id),
  )
})

it('tells a node by what it stands under where its words stand there more than once', () => {
  // Topics repeat in this tree, so ids are counted instead. Arguments are evaluated first, which
  // gives children lower numbers than their parent.
  let id = 0
  const numbered = (topic: string, ...children: MindNode[]): MindNode => ({
    ...node(topic, ...children),
    id: `n${++id}`,
  })
  const week = numbered(
    '本周',
    numbered('12/24 近代史', numbered('一、辛亥革命', numbered('1、影响'), numbered('2、时间'))),
    numbered('12/25 五四', numbered('一、五四运动', numbered('2、影响'))),
    numbered('12/26 密度', numbered('一、公式')),
    numbered('12/27 浮力', numbered('一、公式'), numbered('二、公式')),
    numbered('12/28 浮力', numbered('一、公式')),
  )
  const names: string[] = []
  const visit = (one: MindNode) => {
    if (!one.children?.length) names.push(nodeName(week, one))
    one.children?.forEach(visit)
  }
  visit(week)
  // Four leaves read 公式. For those under 12/27 浮力 one step up leaves two of the four, and the path
  // ends there, so both share a name. The day stays because 浮力 is a title twice. 时间 is unique and
  // keeps its number.
  expect(names).toEqual([
    '辛亥革命：影响',
    '2、时间',
    '五四运动：影响',
    '密度：公式',
    '12/27 浮力：公式',
    '12/27 浮力：公式',
    '12/28 浮力：公式',
  ])
  const [influence] = week.children![0]!.children![0]!.children!
  expect(pathTo(week, influence!.id).at(-1)!.topic).toBe('12/24 近代史')
})

describe('reading an outline', () => {
  const topics = (code: string) => {
    const { tree } = readOutline(code)
    return tree && toMindNodes(tree).children?.map(({ topic }) => topic)
  }
  it('leaves formulas as they were written', () => {
    expect(topics('- 集合\n  - $\\{x \\mid x*2<3*x\\}$ 和 *重点*\n  - 一共 $5')).toEqual([
      '一、$\\{x \\mid x*2<3*x\\}$ 和 重点',
      '二、一共 $5',
    ])
  })
  it.each(['', '只有一段话', '# 只有标题', '- 只有一项'])('says why nothing can be drawn of "%s"', (code) =>
    expect(readOutline(code).problem).toMatch(/^这张图谱没有可画的层级/),
  )
})

it('keeps one layout for all maps', () => {
  localStorage.clear()
  expect(loadMindMapLayout()).toBe(2)
  expect(localStorage.getItem(MINDMAP_LAYOUT_KEY)).toBe('2')
  // Only a missing key is written back; a bad value loads as 2 and stays stored. The empty text is
  // worth a case because `Number('')` is 0, a valid layout.
  for (const [stored, layout] of Object.entries({ 7: 2, '': 2, 左: 2, 0: 0, 1: 1 })) {
    localStorage.setItem(MINDMAP_LAYOUT_KEY, stored)
    expect(loadMindMapLayout()).toBe(layout)
    expect(localStorage.getItem(MINDMAP_LAYOUT_KEY)).toBe(stored)
  }
})

it('gives a card the height of its leaves, within limits', () =>
  expect([3, 12, 20].map(mindMapHeight)).toEqual([240, 604, 620]))

describe('the exported drawing', () => {
  // The step is 14 × 1.3125 = 18.375, counted from each group's own first line: 30, 48.375, 66.75,
  // rounded to two places.
  it('sets the lines of each text apart, by itself', () => {
    const text = (y: number) => `<text x="5" y="${y}" font-size="14px">字</text>`
    const group = (...ys: number[]) => `<g><rect y="1"></rect><g>${ys.map(text).join('')}</g></g>`
    expect(spaceSvgGroups(`<svg>${group(30, 31, 32)}<path/>${group(9)}${group(0, 1)}</svg>`)).toBe(
      `<svg>${group(30, 48.38, 66.75)}<path/>${group(9)}${group(0, 18.38)}</svg>`,
    )
  })

  it('can be scaled as a whole', () => {
    const whole = addSvgViewBox('<svg height="600px" width="980.4px"><svg x="1"></svg></svg>')
    expect(whole).toContain('viewBox="0 0 980 600"')
    expect(whole).toContain('style="overflow:visible"')
    expect(addSvgViewBox(whole)).toBe(whole)
    expect(addSvgViewBox('<svg width="100%">')).toBe('<svg width="100%">')
  })
})

// At scale 2 the square would be 40,000 a side, below 65,535, yet it is held to 16,384: the
// longest side isn't the only bound.
it.each([
  [800, 600, 2],
  [2000, 60_000, 65_535 / 60_000],
  [20_000, 20_000, 16_384 / 20_000],
])('a map of %i × %i fits on a canvas at %d', (width, height, scale) =>
  expect(pngScale(width, height)).toBeCloseTo(scale),
)
