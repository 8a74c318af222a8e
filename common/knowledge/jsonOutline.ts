import { findJson } from '../replies/json'
import { isRecord } from '../settings/normalize'

const TITLES = ['title', 'name', 'topic', 'text', 'label', 'content', '标题', '名称']

const lineOf = (depth: number, text: string) => `${'  '.repeat(depth)}- ${text.replace(/\s+/g, ' ').trim()}`

/** The title of an object, and all that hangs on it. */
function pointOf(point: Record<string, unknown>): [title: string, below: unknown[]] | undefined {
  const key = TITLES.find((name) => typeof point[name] === 'string' && point[name].trim())
  if (!key) return undefined
  const lists = Object.values(point).filter((value) => Array.isArray(value) || isRecord(value))
  return [point[key] as string, lists.flatMap((value) => (Array.isArray(value) ? value : [value]))]
}

/**
 * A map that a model wrote as JSON, as a Markdown list; empty when it holds less than two lines. In a list the first text
 * is the title of the others; objects carry a title, or have their titles for keys.
 */
export function outlineFromJson(text: string): string {
  const lines: string[] = []
  const read = (value: unknown, level: number): void => {
    if (typeof value === 'string' || typeof value === 'number') {
      if (String(value).trim()) lines.push(lineOf(level, String(value)))
    } else if (Array.isArray(value)) {
      const titled = typeof value[0] === 'string' && value[0].trim() !== ''
      value.forEach((element, at) => read(element, titled && at > 0 ? level + 1 : level))
    } else if (isRecord(value)) {
      const point = pointOf(value)
      if (point) {
        lines.push(lineOf(level, point[0]))
        for (const below of point[1]) read(below, level + 1)
      } else {
        for (const [title, below] of Object.entries(value)) {
          lines.push(lineOf(level, title))
          for (const one of Array.isArray(below) ? below : [below]) read(one, level + 1)
        }
      }
    }
  }
  read(findJson(text)?.value, 0)
  return lines.length >= 2 ? lines.join('\n') : ''
}
