/** The subjects and assignment types that the pupil can edit, and how a type is called and shown. */
import { DEFAULT_SUBJECTS, nameByNow, UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import {
  codeOfTypeId,
  CUSTOM_TYPE_ID_RE,
  DEFAULT_TYPE_LABELS,
  isTypeCode,
  LEGACY_LABEL_TO_CODE,
  normalizeTypeDict,
  normalizeTypeValue,
  TYPE_CODES,
  type TypeCode,
} from '../../common/assignment/types'
import type { AssignTypeEntry } from '../../common/records/assignment'
import { derivedFromSettings } from '../window/derived'

export { DEFAULT_SUBJECTS, DEFAULT_TYPE_LABELS as TYPE_LABELS, isTypeCode }

const DEFAULT_ASSIGN_TYPES: readonly AssignTypeEntry[] = TYPE_CODES.map((code) => ({
  id: code,
  label: DEFAULT_TYPE_LABELS[code],
  code,
}))

const FALLBACK_ICON = '📌'

const TYPE_ICONS: Readonly<Record<TypeCode, string>> = {
  paper: '📝',
  preview: '🔍',
  copy: '📄',
  essay: '✍️',
  reading: '📖',
  recite: '🗣️',
  other: FALLBACK_ICON,
}

type Types = readonly AssignTypeEntry[]
type Text = string | null | undefined

/**
 * The code of a stored or typed type, also of a Chinese name; what nothing recognises comes back trimmed. For
 * labels and settings that go by type; how an assignment is processed is decided by `codeOfTypeId`.
 */
export function canonicalTypeId(value: Text, types: Types = DEFAULT_ASSIGN_TYPES): string {
  const text = value?.trim() ?? ''
  if (!text || isTypeCode(text)) return text
  const known = CUSTOM_TYPE_ID_RE.exec(text)?.[1] ?? LEGACY_LABEL_TO_CODE.get(text)
  if (known) return known
  const label = types.find(({ id }) => id === text)?.label ?? ''
  const byLabel = LEGACY_LABEL_TO_CODE.get(label) ?? (isTypeCode(label) ? label : undefined)
  return byLabel ?? types.find((entry) => isTypeCode(entry.id) && entry.label === text)?.id ?? text
}

export function effectiveSubjects(stored: readonly unknown[] | null | undefined): string[] {
  const names = (stored ?? []).map((name) => String(name ?? '').trim()).filter(Boolean)
  return names.length ? [...new Set(names)] : [...DEFAULT_SUBJECTS]
}

export function effectiveAssignTypes(stored: readonly unknown[] | null | undefined): AssignTypeEntry[] {
  const { list } = normalizeTypeDict(stored)
  return list.length ? list : [...DEFAULT_ASSIGN_TYPES]
}

const subjects = derivedFromSettings((settings) => settings?.subjects, effectiveSubjects)
const types = derivedFromSettings((settings) => settings?.assignTypes, effectiveAssignTypes)

interface DictionaryValue {
  subjects: string[]
  types: AssignTypeEntry[]
}

export const useDictionary = (): DictionaryValue => ({ subjects: subjects.use(), types: types.use() })

/** The same for actions, which run outside of a component. */
export const currentDictionary = (): DictionaryValue => ({
  subjects: subjects.current(),
  types: types.current(),
})

export function typeLabelOf(type: Text, list: Types = DEFAULT_ASSIGN_TYPES): string {
  const id = type?.trim()
  if (!id) return DEFAULT_TYPE_LABELS.other
  return list.find((entry) => entry.id === id)?.label || (isTypeCode(id) ? DEFAULT_TYPE_LABELS[id] : id)
}

export const subjectLabelOf = (subject: Text): string => subject?.trim() || UNKNOWN_SUBJECT

/** For what counts by subject: the same one is no other because it was renamed since. */
export const bySubjectsNow = <T extends { subject?: string }>(
  records: readonly T[],
  subjects: readonly string[],
): T[] =>
  records.map((record) => {
    const subject = nameByNow(record.subject?.trim() ?? '', subjects)
    return subject === record.subject ? record : { ...record, subject }
  })

/** A type whose label begins with an emoji has that as its icon. */
export function typeIconOf(type: Text, list: Types = DEFAULT_ASSIGN_TYPES): string {
  const id = type?.trim() ?? ''
  const label = list.find((entry) => entry.id === id)?.label ?? ''
  const own = /^\p{Extended_Pictographic}/u.exec(label)?.[0]
  return own ?? (isTypeCode(id) ? TYPE_ICONS[id] : FALLBACK_ICON)
}

/** The choices of a picker; a subject that left the dictionary stays with the records that have it. */
export const subjectOptions = (list: readonly string[], current: Text): string[] =>
  !current || list.includes(current) ? [...list] : [current, ...list]

export function typeOptions(list: Types, current: Text): AssignTypeEntry[] {
  const choices = effectiveAssignTypes(list)
  if (!current?.trim()) return choices
  const id = normalizeTypeValue(current)
  if (choices.some((entry) => entry.id === id)) return choices
  return [{ id, label: typeLabelOf(id, choices), code: codeOfTypeId(id) }, ...choices]
}

/** The list with one row moved by a step; the very same list when there is no room. */
export function moveItem<T>(list: readonly T[], index: number, step: number): readonly T[] {
  const target = index + step
  if (!(index in list) || !(target in list)) return list
  const moved = [...list]
  moved[index] = list[target] as T
  moved[target] = list[index] as T
  return moved
}
