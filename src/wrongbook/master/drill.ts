/** The exercises that the model sets around one question, in groups from easy to hard. */
import { countOf, listInReply, recordsOf, textOf } from '../modelJson'

export type DrillType = 'choice' | 'judge' | 'fill' | 'solve'

export interface DrillItem {
  no: number
  type: DrillType
  stem: string
  answer: string
  hint?: string
  options?: string[]
}

export interface DrillGroup {
  title: string
  level: string
  items: DrillItem[]
}

export const DRILL_TYPE_LABELS: Readonly<Record<DrillType, string>> = {
  choice: '选择题',
  judge: '判断题',
  fill: '填空题',
  solve: '解答题',
}

const TYPE_WORDS: [DrillType, RegExp][] = [
  ['choice', /^(?:choice|choose|select|single|multi|option|radio|xuanze|xz|单选|选择|选项)/],
  ['judge', /^(?:judge|truefalse|bool|tf|panduan|pd|判断|对错|是非)/],
  ['fill', /^(?:fill|blank|cloze|tiankong|tk|填空|补全)/],
]

export function normalizeQuestionType(value: unknown): DrillType {
  const word = textOf(value).toLowerCase()
  return TYPE_WORDS.find(([, words]) => words.test(word))?.[0] ?? 'solve'
}

/** Empty until the whole reply is there, and when it holds nothing usable. */
export function parseDrillGroups(reply: string): DrillGroup[] {
  let counted = 0
  const groups: DrillGroup[] = []
  for (const group of listInReply(reply, 'groups')) {
    const items = recordsOf(group.items).flatMap((item): DrillItem[] => {
      const [stem, answer, hint] = [textOf(item.stem), textOf(item.answer), textOf(item.hint)]
      if (!stem || !answer) return []
      const type = normalizeQuestionType(item.type)
      const options =
        type === 'choice' && Array.isArray(item.options) ? item.options.map(textOf).filter(Boolean) : []
      const no = countOf(item.no) ?? ++counted
      return [{ no, type, stem, answer, ...(hint && { hint }), ...(options.length && { options }) }]
    })
    if (items.length === 0) continue
    const title = textOf(group.title) || `第 ${groups.length + 1} 组`
    groups.push({ title, level: textOf(group.level) || '练习', items })
  }
  return groups
}

/** The questions as they are read aloud, without their answers. */
export const spokenDrill = (groups: readonly DrillGroup[]): string =>
  groups
    .flatMap(({ items }) => items)
    .map(({ no, stem, options = [] }) => [`第 ${no} 题。${stem}`, ...options].join('\n'))
    .join('\n\n')
