/** One outline of a week, put together literally from the maps of its days. */
import { normalizeOutline, toMindNodes, trimDegenerateOutline } from '../rich/outline'
import { readOutline } from '../rich/mindmap/readOutline'
import { chineseNumeral } from '../../common/text/chinese'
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

const dayHeading = ({ date, title }: WeeklyMapDay) =>
  heading(2, `${kbDayLabel(date)} ${title.trim() || '未命名作业'}`)

const CHINESE_NUMBER = /^\s*[一二三四五六七八九十]{1,3}\s*[、.．]\s*/
/** In 「3.14 是圆周率的近似值」 the 3 is no number of the list. */
const NUMBER = /^\s*\d{1,2}\s*(?:[、)）]|[.．](?!\d))\s*/

function numbered(nodes: readonly OutlineNode[], depth = 1): string[] {
  return nodes.flatMap(({ text, children }, at) => {
    const number = depth === 1 ? chineseNumeral(at + 1) : at + 1
    const rest = text.replace(depth === 1 ? CHINESE_NUMBER : NUMBER, '') || text
    return [heading(depth + 2, `${number}、${rest}`), ...numbered(children, depth + 1)]
  })
}

export function weeklyMapMarkdown(
  days: readonly WeeklyMapDay[],
  { subject, from, to }: { subject: string; from: string; to: string },
): WeeklyMap {
  const name = subject.trim()
  const title = (name && `${name} · `) + periodText(from, to)
  const parts = days.flatMap((day) => {
    const nodes = nodesOf(day)
    return nodes.length ? [[dayHeading(day), ...numbered(nodes)]] : []
  })
  return {
    code: [heading(1, title || '本周'), ...parts.flat()].join('\n'),
    used: parts.length,
    skipped: days.length - parts.length,
  }
}

const folded = (text: string) => text.replace(/\s+/g, ' ').trim()

/** Finds the homework that a pressed node of the weekly map stands for, by what the map makes of its heading. */
export function dayResolver(days: readonly WeeklyMapDay[]): (topic: string) => string | undefined {
  const ids = new Map<string, string>()
  for (const day of days) {
    if (!nodesOf(day).length) continue
    const { tree } = readOutline(`# 周\n${dayHeading(day)}`)
    const topic = tree && toMindNodes(tree, undefined, 0, -1, true).children?.[0]?.topic
    if (topic) ids.set(folded(topic), day.id)
  }
  return (topic) => ids.get(folded(topic))
}
