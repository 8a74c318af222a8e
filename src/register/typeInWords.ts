/** The type of homework that a text names, among those of the family. */
import type { AssignTypeEntry } from '../../common/records/assignment'
import { withoutTitles } from '../../common/assignment/bookTitles'
import { codeInWords } from '../../common/assignment/typeWords'
import { isTypeCode } from '../assignment/dictionary'
import { knownCode } from '../assignment/features'

/** The id of the type that a text names; empty when it names none. */
export function typeInWords(text: string, types: readonly AssignTypeEntry[]): string {
  const words = withoutTitles(text)
  const own = types.find(({ id, label }) => !isTypeCode(id) && words.includes(label))
  if (own) return own.id
  const code = codeInWords(text)
  return types.find(({ id }) => code && knownCode(id) === code)?.id ?? ''
}
