/*
 * Pins the pure side of the cause map with worked numbers: line breaking, sentence splitting, box
 * positions, curves and limits. Maps are built from partial items, and edge ids, which name both
 * ends, serve to check what hangs on what.
 */
import { expect, it, test } from 'vitest'
import type { WrongItem } from '../../../common/records/study'
import { buildCauseGraph, wrapBoxText, type CauseMap } from './layout'
import { causeSentences } from './readCauses'

const item = (more: Partial<WrongItem>) =>
  ({ question: '第3题', questionText: '求斜边', knowledgePoint: '', reason: '', ...more }) as WrongItem
const parents = ({ edges }: CauseMap) => edges.map(({ id }) => id)

it('breaks texts by their estimated width', () => {
  const [first, ...rest] = wrapBoxText('第3题：' + '长'.repeat(196), 210, 5)
  // A width of 210 leaves 186 for text, which is 13 wide characters of 13.5. The narrow digit in
  // the first line lets a fourteenth fit: 13 × 13.5 + 7.425 = 182.925.
  expect([first, ...rest].map((line) => Array.from(line!).length)).toEqual([14, 13, 13, 13, 13])
  expect(wrapBoxText('长'.repeat(200), 210, 5).at(-1)).toBe('长'.repeat(12) + '…')
  // The ellipsis comes only when a further character has no room, so a last line that is exactly
  // full stays whole.
  expect(wrapBoxText('长'.repeat(13), 210, 1)).toEqual(['长'.repeat(13)])
  // Each line takes at least one character, however narrow the box.
  expect([wrapBoxText('', 210), wrapBoxText('宽字', 1)]).toEqual([[''], ['宽', '字']])
})

test.each([
  [' 没画图 。；单位  换错！\n 漏题', ['没画图', '单位 换错', '漏题']],
  ['。！', ['。！']],
  ['', []],
])('the sentences of %j', (text, sentences) => expect(causeSentences(text, 3)).toEqual(sentences))

it('puts a map together from the words of the marking', () => {
  const map = buildCauseGraph(
    item({ knowledgePoint: '受力分析、牛顿第二定律', reason: '没画受力图。单位换错' }),
  )
  expect(map.counts).toEqual({ stem: 1, kp: 2, pit: 0, cause: 2 })
  // Sorted, because an edge is added after the whole subtree below it. The second point is number
  // 4, since ids count boxes of all kinds in the order they are placed.
  expect(parents(map).sort()).toEqual(['kp-1->cause-2', 'kp-1->cause-3', 'stem-0->kp-1', 'stem-0->kp-4'])
  // Two causes of one line each make the band of the first point; the second point follows below it.
  const place = (at: number) => [map.boxes[at]!.x, map.boxes[at]!.y, map.boxes[at]!.h]
  expect([0, 1, 2, 3, 4].map(place)).toEqual([
    [20, 18 + (37 + 12 + 37 + 12 + 37 - 37) / 2, 37],
    [288, 18 + (37 + 12 + 37 - 37) / 2, 37],
    [808, 18, 37],
    [808, 67, 37],
    [288, 116, 37],
  ])
  // The curve bends halfway: (808 - 490) / 2 = 159, so both control points lie at 649.
  expect(map.edges.find(({ id }) => id === 'kp-1->cause-2')).toMatchObject({
    kind: 'cause',
    x1: 490,
    y1: 61,
    x2: 808,
    y2: 36.5,
    cx1: 649,
    cx2: 649,
  })
  // The content needs 135 + 36 = 171, so the minimum height of 220 applies.
  expect([map.w, map.h]).toEqual([1038, 220])
})

it('takes the point of a marking whole', () => {
  // Slashes inside brackets and the 、 of a phrase must not split a name, though 、 does separate
  // the two points in the test above.
  for (const knowledgePoint of ['be动词（am/is/are）', '速度、时间和路程的关系'])
    expect(buildCauseGraph(item({ knowledgePoint })).counts.kp).toBe(1)
})

it('stops after 26 causes and begins no further point', () => {
  const causes = ['一', '二', '三']
  const pits = ['a', 'b', 'c'].map((name) => ({ name, causes }))
  const map = buildCauseGraph(item({ graph: [1, 2, 3, 4].map((n) => ({ kp: `点${n}`, pits, causes: [] })) }))
  // Each point would use nine causes. After two of them 8 of the 26 are left, shared as 3, 3 and 2
  // in the third point, and the fourth is not begun.
  expect(map.counts).toEqual({ stem: 1, kp: 3, pit: 9, cause: 26 })
  const last = map.boxes.findLast(({ kind }) => kind === 'pit')!
  expect(parents(map).filter((id) => id.startsWith(`${last.id}->`))).toHaveLength(2)
})

it('draws the question alone when nothing is known, whatever an older marking left', () => {
  // Entries that aren't records are dropped, so the last case ends up as empty as the others.
  for (const graph of [undefined, [], [null, 'x', 3]]) {
    const { counts, boxes } = buildCauseGraph(item({ graph, questionText: ' ' }))
    expect([counts, boxes[0]!.lines]).toEqual([{ stem: 1, kp: 0, pit: 0, cause: 0 }, ['第3题：这道题']])
  }
})
