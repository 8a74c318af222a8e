/** What this family calls the types of homework. */
import { codeOfTypeId, DEFAULT_TYPE_LABELS, typeForCode, type TypeCode } from '../../common/assignment/types'
import type { AssignTypeEntry } from '../../common/records/assignment'

export interface Family {
  subjects: readonly string[]
  types: readonly AssignTypeEntry[]
}

/** Names of the family's own, out of labels such as 🎧听写 or 单元卷/周测. */
const ownNames = ({ id, label }: AssignTypeEntry): string[] =>
  label
    .split(/[/、]/)
    .map((name) => name.replace(/[^\p{L}\p{N}]+/gu, ''))
    .filter((name) => name.length > 1 && !DEFAULT_TYPE_LABELS[codeOfTypeId(id)].includes(name))

/** The family's type for a code, or rather one of its own whose name stands in the text; empty where nothing tells it. */
export function typeInFamily(code: TypeCode | '', text: string, { types }: Family): string {
  const [own] = types
    .filter(({ id }) => !code || code === 'other' || codeOfTypeId(id) === code)
    .flatMap((type) => ownNames(type).map((name) => ({ id: type.id, name })))
    .filter(({ name }) => text.includes(name))
    .sort((a, b) => b.name.length - a.name.length)
  return own?.id ?? (code && (typeForCode(code, types) ?? code))
}
