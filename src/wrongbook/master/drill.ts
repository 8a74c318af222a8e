/** The exercises that the model sets around one question, in groups from easy to hard. */
import { choicesOf } from '../../../common/replies/choices'
import { readJson } from '../../../common/replies/json'
import { memberOf, textOf } from '../../../common/replies/members'
import { countOf, questionGroups } from '../../../common/replies/questions'
import { truthOf } from '../../../common/replies/verdicts'
import { isRecord } from '../../../common/settings/normalize'
import { isChinese } from '../../../common/text/chinese'
import { simplified } from '../../../common/text/simplified'

export type DrillType = 'choice' | 'judge' | 'fill' | 'solve'

/**
 * `parseDrillGroups` lets no item through whose `answer` is empty. `options` is there just for a
 * choice, and `hint` just when it has words.
 */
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

/**
 * The first match wins, so the order counts: 选词填空 holds both 填 and 选 and has to reach `fill`
 * before `choice`. Short forms such as `tk` or `pd` count at the start of the word alone, as they
 * may turn up inside others.
 */
const TYPE_WORDS: [DrillType, RegExp][] = [
  ['fill', /fill|blank|cloze|^(?:tiankong|tk)|填|补全/],
  ['judge', /judge|true|bool|^(?:tf|panduan|pd)|判断|对错|是非/],
  ['choice', /choice|choose|select|single|multi|option|radio|^(?:mcq|xuanze|xz)|选/],
]

/**
 * Lower case comes first, since the patterns know no capitals: `TF` becomes `tf` and is a `judge`.
 * What matches nothing, an absent type too, is `solve`.
 */
export function normalizeQuestionType(value: unknown): DrillType {
  const word = simplified(textOf(value)).toLowerCase()
  return TYPE_WORDS.find(([, words]) => words.test(word))?.[0] ?? 'solve'
}

function answerOf(answer: unknown, type: DrillType): string {
  if (typeof answer === 'boolean') return answer ? '正确' : '错误'
  // Letters and digits alone may be a coded verdict. When `truthOf` can't tell, the answer falls
  // through and stays as it was written.
  if (type === 'judge' && /^[a-z\d]+$/i.test(textOf(answer))) {
    const truth = truthOf(answer)
    if (truth !== undefined) return truth ? '正确' : '错误'
  }
  if (typeof answer !== 'object' || !answer) return textOf(answer)
  // Parts go through the same rules one by one, and empty ones drop out. `['5', 12]` for a `fill`
  // becomes `5、12`, while the steps of a `solve` and the values of an object get a line each.
  const parts = Object.values(answer).map((part) => answerOf(part, type))
  return parts.filter(Boolean).join(type === 'solve' || isRecord(answer) ? '\n' : '、')
}

/** Empty until the whole reply is there, and when it holds nothing usable. */
export function parseDrillGroups(reply: string): DrillGroup[] {
  let counted = 0
  const groups: DrillGroup[] = []
  for (const { about, key, questions } of questionGroups(readJson(reply))) {
    const items = questions.flatMap((item): DrillItem[] => {
      const choices = choicesOf(item)
      const named = normalizeQuestionType(memberOf(item, 'type'))
      // Two or more choices outweigh the named type, except for `judge`, whose choices may be no
      // more than right and wrong.
      const type = named !== 'judge' && choices.length > 1 ? 'choice' : named
      const answer = answerOf(memberOf(item, 'answer'), type)
      // Leaving before the number is given keeps `counted` free of gaps.
      if (!answer) return []
      const hint = textOf(memberOf(item, 'hint'))
      const options = type === 'choice' ? choices : []
      // An item's own number doesn't move the counter, which runs on through all groups: 3, none,
      // none gives 3, 1, 2.
      const no = countOf(memberOf(item, 'no')) ?? ++counted
      const stem = textOf(memberOf(item, 'q'))
      return [{ no, type, stem, answer, ...(hint && { hint }), ...(options.length && { options }) }]
    })
    if (items.length === 0) continue
    // Counts the groups kept so far, so one that was skipped as empty leaves no hole in the
    // numbers.
    const title = textOf(memberOf(about, 'title')) || (isChinese(key) ? key : `第 ${groups.length + 1} 组`)
    groups.push({ title, level: textOf(memberOf(about, 'level')) || '练习', items })
  }
  return groups
}

/** The questions as they are read aloud, without their answers. */
export const spokenDrill = (groups: readonly DrillGroup[]): string =>
  groups
    .flatMap(({ items }) => items)
    .map(({ no, stem, options = [] }) => [`第 ${no} 题。${stem}`, ...options].join('\n'))
    .join('\n\n')
