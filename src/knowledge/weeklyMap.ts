/** One outline of a week, put together literally from the maps of its days. */
import { startsWithDigit, startsWithNumeral, withoutListNumbers, withoutNumber } from '../rich/listNumbers'
import { normalizeOutline, toMindNodes, trimDegenerateOutline } from '../rich/outline'
import { readOutline } from '../rich/mindmap/readOutline'
import { chineseNumeral } from '../../common/text/numerals'
import { outlineTree, type OutlineNode } from './outlineTree'
import { kbDayLabel, periodText } from './weeks'

export interface WeeklyMapDay {
  /** The homework that its heading opens. */
  id: string
  date: string
  title: string
  map: string
}

interface WeeklyMap {
  code: string
  /** How many days stand in it, and how many had nothing to add. */
  used: number
  skipped: number
}

/** Read as the map's own page reads it, so that what can be drawn there also stands here. */
const nodesOf = ({ map }: WeeklyMapDay): OutlineNode[] =>
  outlineTree(trimDegenerateOutline(normalizeOutline(map)).text).children

/** One character of a drawn tree would make the reader take the whole outline for one. */
const heading = (level: number, text: string) =>
  `${'#'.repeat(level)} ${text.replace(/[├└┌╰╭]/g, '').replace(/(?<!\s)\s*\n\s*/g, ' ')}`

const dayHeading = ({ date, title }: WeeklyMapDay, times: number) =>
  heading(2, `${kbDayLabel(date)} ${title.trim() || '未命名作业'}${times > 1 ? `（${times}）` : ''}`)

const folded = (text: string) => text.replace(/\s+/g, ' ').trim()

/** What the map makes of a heading, which is all that is known of a pressed node. */
function topicOf(dayHeading: string): string {
  const { tree } = readOutline(`# 周\n${dayHeading}`)
  return folded((tree && toMindNodes(tree, undefined, 0, -1, true).children?.[0]?.topic) ?? dayHeading)
}

/** The days that have something to show, each under a heading of its own: two homeworks may have the same title. */
function headedDays(days: readonly WeeklyMapDay[]) {
  const taken = new Set<string>()
  const counts = new Map<string, number>()
  return days.flatMap((day) => {
    const nodes = nodesOf(day)
    if (!nodes.length) return []
    const name = dayHeading(day, 1)
    for (let times = (counts.get(name) ?? 0) + 1; ; times++) {
      const heading = dayHeading(day, times)
      const topic = topicOf(heading)
      if (taken.has(topic)) continue
      taken.add(topic)
      counts.set(name, times)
      return [{ id: day.id, nodes, heading, topic }]
    }
  })
}

function numbered(nodes: readonly OutlineNode[], depth = 1): string[] {
  const first = depth === 1
  const texts = withoutListNumbers(nodes.map(({ text }) => text))
  return nodes.flatMap(({ children }, at) => {
    const text = withoutNumber(texts[at]!, first ? 'chinese' : 'arabic')
    const isCounted = startsWithNumeral(text) || (!first && startsWithDigit(text))
    const number = isCounted ? '' : `${first ? chineseNumeral(at + 1) : at + 1}、`
    return [heading(depth + 2, number + text), ...numbered(children, depth + 1)]
  })
}

export function weeklyMapMarkdown(
  days: readonly WeeklyMapDay[],
  { subject, from, to }: { subject: string; from: string; to: string },
): WeeklyMap {
  const name = subject.trim()
  const title = (name && `${name} · `) + periodText(from, to)
  const parts = headedDays(days).map(({ heading, nodes }) => [heading, ...numbered(nodes)])
  return {
    code: [heading(1, title || '本周'), ...parts.flat()].join('\n'),
    used: parts.length,
    skipped: days.length - parts.length,
  }
}

/** Finds the homework that a pressed node of the weekly map stands for. */
export function dayResolver(days: readonly WeeklyMapDay[]): (topic: string) => string | undefined {
  const ids = new Map(headedDays(days).map(({ topic, id }) => [topic, id]))
  return (topic) => ids.get(folded(topic))
}
