import { asInList } from '../../common/assignment/subjects'
import { isTypeCode, normalizeTypeDict, typeForCode } from '../../common/assignment/types'
import type { ClassifiedGroup } from '../../common/records/assignment'
import type { AppSettings } from '../../common/records/settings'

/** Gives what was recognised the names under which this family keeps the subject and the type. */
export function namedAsIn({
  subjects,
  assignTypes,
}: Pick<AppSettings, 'subjects' | 'assignTypes'>): (group: ClassifiedGroup) => ClassifiedGroup {
  const { list } = normalizeTypeDict(assignTypes)
  // What is nothing else belongs to no type in particular.
  const typeOf = (code: string) => (isTypeCode(code) && code !== 'other' && typeForCode(code, list)) || code
  return (group) => ({
    ...group,
    subject: asInList(group.subject, subjects ?? []),
    type: typeOf(group.type),
  })
}
