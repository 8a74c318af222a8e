import { readFileSync } from 'node:fs'
import { expect, test } from 'vitest'
import { chineseNumeral } from '../../common/text/numerals'
import { readMapReply } from '../../main/analysis/reply'
import { dayResolver, weeklyMapMarkdown } from '../../src/knowledge/weeklyMap'
import { readOutline } from '../../src/rich/mindmap/readOutline'
import { toMindNodes, type MindNode } from '../../src/rich/outline'

/**
 * Outlines as models write them for homework, in all their dresses, each with its tree: an `@` and the dress, the map,
 * a `=`, and the texts of the branches by their depth.
 */
const SAMPLES = readFileSync(new URL('../fixtures/schoolOutlines.txt', import.meta.url), 'utf8')
  .split(/^@ /m)
  .slice(1)
  .map((sample, at) => {
    const dress = sample.slice(0, sample.indexOf('\n'))
    const [map, tree] = sample.slice(dress.length + 1).split('\n=\n')
    return { name: `${at + 1} ${dress}`, map: map!, tree: tree!.trimEnd().split('\n') }
  })

const textsOf = ({ topic, children = [] }: MindNode, depth = 0): string[] => [
  '  '.repeat(depth) + topic,
  ...children.flatMap((child) => textsOf(child, depth + 1)),
]

/** The maps count two levels, but put no number before a text that begins with one. */
function counted(tree: readonly string[]): string[] {
  const places: number[] = []
  return tree.map((line) => {
    const text = line.trimStart().replace(/`/g, '')
    const depth = (line.length - line.trimStart().length) / 2
    places.length = depth + 1
    const place = (places[depth] = (places[depth] ?? 0) + 1)
    const isCounted =
      depth === 0 || depth > 2 || /^[一二三四五六七八九十]、/.test(text) || (depth === 2 && /^\d/.test(text))
    const number = isCounted ? '' : `${depth === 1 ? chineseNumeral(place) : place}、`
    return '  '.repeat(depth) + number + text
  })
}

test.each(SAMPLES)('$name', ({ map: reply, tree }) => {
  const map = readMapReply(
    `第一块：作业内容总结\n难度中等。\n\n第二块：知识点思维导图\n${reply}`,
  ).knowledgeMap
  const wanted = counted(tree)
  expect(textsOf(toMindNodes(readOutline(map).tree!))).toEqual(wanted)

  const day = { id: 'a1', date: '2026-03-02', title: '练习', map }
  const { code } = weeklyMapMarkdown([day], { subject: '数学', from: '', to: '' })
  const week = toMindNodes(readOutline(code).tree!, undefined, 0, -1, true).children![0]!
  expect(textsOf(week).slice(1)).toEqual(wanted.slice(1).filter((line) => line.search(/\S/) <= 4))
  expect(dayResolver([day])(week.topic)).toBe('a1')
})
