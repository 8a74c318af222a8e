/** The type of homework that a text names, among those of the family. */
import type { AssignTypeEntry } from '../../common/records/assignment'
import { withoutTitles } from '../../common/assignment/bookTitles'
import { codeInWords } from '../../common/assignment/typeWords'
import { isTypeCode, TYPE_LABELS } from '../assignment/dictionary'
import { knownCode } from '../assignment/features'

/** The names by which a type may be said: 🎧听写 without its icon, and 试卷/练习 by either word. */
const saidNames = (label: string): string[] =>
  label
    .split(/[/、]/)
    .map((name) => name.replace(/[^\p{L}\p{N}]+/gu, ''))
    .filter((name) => name.length > 1)

/** What the family called itself. Names that every family has are read by their meaning, as 阅读 in 阅读理解 is none. */
const isOwnName = ({ id, label }: AssignTypeEntry): boolean => !isTypeCode(id) || label !== TYPE_LABELS[id]

/** The id of the type that a text names; empty when it names none. */
export function typeInWords(text: string, types: readonly AssignTypeEntry[]): string {
  const words = withoutTitles(text)
  const own = types
    .filter(isOwnName)
    .flatMap(({ id, label }) => saidNames(label).map((name) => ({ id, name })))
    .filter(({ name }) => words.includes(name))
    // 英语听写 says more than 听写.
    .sort((a, b) => b.name.length - a.name.length)[0]
  if (own) return own.id
  const code = codeInWords(text)
  return types.find(({ id }) => code && knownCode(id) === code)?.id ?? ''
}
