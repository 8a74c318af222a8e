import { asInList } from '../../common/assignment/subjects'
import { codeOfTypeId, normalizeTypeDict } from '../../common/assignment/types'
import type { ClassifiedGroup } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'

/** Gives what was recognised the names under which this family keeps the subject and the type. */
export function namedAsIn({
  subjects,
  assignTypes,
}: Pick<AppSettings, 'subjects' | 'assignTypes'>): (group: ClassifiedGroup) => ClassifiedGroup {
  const { list } = normalizeTypeDict(assignTypes)
  const typeOf = (code: string) => {
    // What is nothing else belongs to no type in particular.
    if (code === 'other' || list.some(({ id }) => id === code)) return code
    return list.find(({ id }) => codeOfTypeId(id) === code)?.id ?? code
  }
  return (group) => ({
    ...group,
    subject: asInList(group.subject, subjects ?? []),
    type: typeOf(group.type),
  })
}
