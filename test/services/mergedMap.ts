// Joins the maps of a period as the merge prompt demands: every board and every point once.
import { fence } from '../samples/texts'

/**
 * Matches a header of three fields and the map below it, up to the next 【. The second field is the
 * subject.
 */
const SOURCE = /【([^【】]*?) · ([^【】]*?) · ([^\n]*)】\n([^【]*)/g

/** 八年级数学 勾股定理与实数 单元练习 is about 勾股定理与实数. */
const boardOf = (title: string) =>
  title
    .replace(/^- /, '')
    .replace(/^.年级\S* /, '')
    .replace(/（[^）]*）| (?:单元|课后)练习$/g, '')

export function mergedMap(question: string): string | undefined {
  // The empty array stands in for a failed match, so about is undefined and the function returns
  // early.
  const [, about, range] = /^这是【(.*?)】在 (.*?) 这段时间里/.exec(question) ?? []
  if (!about) return undefined
  // Board, then point, then notes. Maps and sets drop repeats and keep the order of first
  // appearance.
  const boards = new Map<string, Map<string, Set<string>>>()
  for (const [, , subject, , map] of question.matchAll(SOURCE)) {
    const [title = '', ...lines] = map!.trim().split('\n')
    const name = about === '全部学科' ? subject! : boardOf(title)
    const points = boards.get(name) ?? new Map<string, Set<string>>()
    boards.set(name, points)
    // Catches notes that come before any point; this set is not stored, so they are dropped.
    let notes = new Set<string>()
    for (const line of lines) {
      const [, indent, text] = /^( +)- (.*)$/.exec(line) ?? []
      if (!text) continue
      // Indent tells the level: two spaces make a point, four a note under the latest point.
      if (indent!.length > 2) notes.add(text)
      else points.set(text, (notes = points.get(text) ?? new Set()))
    }
  }
  const outline = [...boards].flatMap(([name, points]) => [
    `## ${name}`,
    ...[...points].flatMap(([point, notes]) => [`- ${point}`, ...[...notes].map((note) => `  - ${note}`)]),
  ])
  return fence('markmap', [`# ${about} · ${range}`, ...outline].join('\n'))
}
