import type { AssignTypeEntry, AutoExecConfig } from '../records/assignment'
import type { Stage } from '../records/settings'

/**
 * A type id decides how an assignment is handled, a label only how it is called: people may rename a type
 * without changing anything else. An id is one of the codes, or a code with a number for further types of it.
 */
export const TYPE_CODES = ['paper', 'preview', 'copy', 'essay', 'reading', 'recite', 'other'] as const
export type TypeCode = (typeof TYPE_CODES)[number]

export const DEFAULT_TYPE_LABELS: Readonly<Record<TypeCode, string>> = {
  paper: '试卷/练习',
  preview: '预习',
  copy: '抄写',
  essay: '作文',
  reading: '阅读',
  recite: '背诵',
  other: '其他',
}

/** What earlier versions stored in place of an id. Only whole names count, never a pupil's own wording. */
export const LEGACY_LABEL_TO_CODE: ReadonlyMap<string, TypeCode> = new Map([
  ...TYPE_CODES.map((code) => [DEFAULT_TYPE_LABELS[code], code] as const),
  ['试卷练习', 'paper'],
  ['试卷', 'paper'],
  ['练习', 'paper'],
  ['朗读', 'reading'],
])

/** A further type of a code, numbered from 2 upwards. */
export const CUSTOM_TYPE_ID_RE = new RegExp(`^(${TYPE_CODES.join('|')})_(?:[2-9]|[1-9][0-9]+)$`)

const clean = (value: unknown): string => String(value ?? '').trim()
export const isTypeCode = (text: string): text is TypeCode => (TYPE_CODES as readonly string[]).includes(text)

export function isFixedTypeId(value: unknown): boolean {
  const id = clean(value)
  return isTypeCode(id) || CUSTOM_TYPE_ID_RE.test(id)
}

/** The code by which an assignment of this type is handled. */
export function codeOfTypeId(value: unknown): TypeCode {
  const id = clean(value)
  return isTypeCode(id) ? id : ((CUSTOM_TYPE_ID_RE.exec(id)?.[1] as TypeCode | undefined) ?? 'other')
}

/** Its text is learnt by heart, so that nothing else may stand in it. */
export const isRecited = (type: unknown): boolean => codeOfTypeId(normalizeTypeValue(type)) === 'recite'

export const isCopied = (type: unknown): boolean => codeOfTypeId(normalizeTypeValue(type)) === 'copy'

const UNMARKED: readonly TypeCode[] = ['recite', 'reading', 'preview']

/** Whether somebody looks through the answers of such homework. */
export const isMarked = (type: unknown): boolean => !UNMARKED.includes(codeOfTypeId(normalizeTypeValue(type)))

/** A free id for one more type of the code. `kept` are ids of homework, which would get the new type's name. */
export function nextTypeId(
  dict: readonly Pick<AssignTypeEntry, 'id'>[],
  code: TypeCode,
  kept: readonly string[] = [],
): string {
  const used = new Set([...dict.map((entry) => clean(entry.id)), ...kept])
  let id: string = code
  for (let n = 2; used.has(id); n++) id = `${code}_${n}`
  return id
}

/** The type id of whatever an assignment holds as its type. */
export function normalizeTypeValue(value: unknown): string {
  const text = clean(value)
  return isFixedTypeId(text) ? text : (LEGACY_LABEL_TO_CODE.get(text) ?? 'other')
}

/** How answers are checked. A type that people added themselves is checked as a whole, also one derived from papers. */
export function checkedAs(type: string | null | undefined): TypeCode {
  const text = clean(type)
  return isTypeCode(text) ? text : (LEGACY_LABEL_TO_CODE.get(text) ?? 'other')
}

/** The type of the family for a code; a further one of it where the first was removed. */
export const typeForCode = (code: TypeCode, types: readonly AssignTypeEntry[]): string | undefined =>
  (types.find(({ id }) => id === code) ?? types.find(({ id }) => codeOfTypeId(id) === code))?.id

/** Only the first type of these has a check that collects mistakes. */
export const collectsMistakes = (code: TypeCode): boolean => code === 'paper' || code === 'copy'

/** A further type of papers or copied pages, whose check collects no mistakes: nobody knows whether there are any. */
export const lacksMistakes = (type: string): boolean =>
  collectsMistakes(codeOfTypeId(type)) && codeOfTypeId(type) !== checkedAs(type)

interface TypeDictResult {
  list: AssignTypeEntry[]
  /** Old id to new id, for whatever else is keyed by type. */
  mapping: Map<string, string>
  changed: boolean
}

/** Gives every entry of the type dictionary a type id of its own; the names people chose stay. */
export function normalizeTypeDict(dict: readonly unknown[] | null | undefined): TypeDictResult {
  const list: AssignTypeEntry[] = []
  const mapping = new Map<string, string>()
  let changed = false
  for (const stored of dict ?? []) {
    const entry = (stored ?? {}) as Partial<Record<keyof AssignTypeEntry, unknown>>
    const oldId = clean(entry.id)
    if (!oldId) continue
    const label = clean(entry.label) || oldId
    const legacyCode = LEGACY_LABEL_TO_CODE.get(label) ?? LEGACY_LABEL_TO_CODE.get(oldId) ?? 'other'
    const keeps = isFixedTypeId(oldId) && !list.some((other) => other.id === oldId)
    const id = keeps ? oldId : nextTypeId(list, legacyCode)
    const code = codeOfTypeId(id)
    if (id !== oldId) mapping.set(oldId, id)
    if (id !== oldId || entry.code !== code) changed = true
    list.push({ id, label, code })
  }
  return { list, mapping, changed }
}

/** Moves what is keyed by type to the new ids; a value that already stands under the new id wins. */
export function migrateTypeFeatureKeys<T>(
  features: Readonly<Record<string, T>> | null | undefined,
  mapping: ReadonlyMap<string, string>,
): { features: Record<string, T>; changed: boolean } {
  const moved = { ...features }
  let changed = false
  for (const [oldId, newId] of mapping) {
    if (!Object.hasOwn(moved, oldId)) continue
    if (!Object.hasOwn(moved, newId)) moved[newId] = moved[oldId] as T
    delete moved[oldId]
    changed = true
  }
  return { features: moved, changed }
}

export const STAGES: readonly { readonly key: Stage; readonly label: string }[] = [
  { key: 'primary', label: '小学' },
  { key: 'junior', label: '初中' },
  { key: 'senior', label: '高中' },
]

/** Which steps run by themselves after an assignment is registered; all of them can be started by hand. */
export const DEFAULT_AUTO_EXEC: Readonly<AutoExecConfig> = {
  mapBrief: true,
  mapDetailed: false,
  mapFast: false,
  mapDeep: false,
  previewBrief: true,
  previewDetailed: false,
  previewFast: false,
  previewDeep: false,
  practiceMap: true,
  practicePreview: false,
  lectureReport: true,
  lectureWrong: false,
}

/** Off whatever is stored; older settings and assignments still name them. */
const RETIRED_AUTO_EXEC_KEYS: readonly (keyof AutoExecConfig)[] = [
  'mapDetailed',
  'mapFast',
  'mapDeep',
  'previewDetailed',
  'previewFast',
  'previewDeep',
  'practicePreview',
]

type HoldsAutoExec = { readonly autoExec?: Partial<AutoExecConfig> | undefined } | null | undefined

/** The switches of one assignment: its own over those of the settings over the defaults. */
export function resolveAutoExec(assignment: HoldsAutoExec, settings: HoldsAutoExec): AutoExecConfig {
  const result = { ...DEFAULT_AUTO_EXEC, ...settings?.autoExec, ...assignment?.autoExec }
  for (const key of RETIRED_AUTO_EXEC_KEYS) result[key] = false
  return result
}
