/** What each assignment type shows and asks for: a built-in profile, and over it what the pupil chose in the settings. */
import { codeOfTypeId, resolveAutoExec, type TypeCode } from '../../common/assignment/types'
import type { Assignment } from '../../common/records/assignment'
import type { RegenItems } from '../../common/records/job'
import type { AppSettings, TypeFeatureSet } from '../../common/records/settings'
import { tabName, type TabKey } from '../../common/names'
import { useSettings } from '../window/settings'
import { canonicalTypeId, isTypeCode } from './dictionary'

export interface BoardTab {
  key: TabKey
  label: string
  icon: string
  /** The character of the label that the tab row emphasises. */
  em?: string
}

const TAB_LOOKS: Readonly<Record<TabKey, Omit<BoardTab, 'key' | 'label'>>> = {
  content: { icon: '📄' },
  map: { icon: '🗺' },
  companion: { icon: '🤝', em: '做' },
  submit: { icon: '📤' },
  lesson: { icon: '📖' },
  weak: { icon: '⚠️' },
}

/** In the order in which the pupil goes through them. */
export const ASSIGNMENT_TABS: readonly BoardTab[] = (Object.keys(TAB_LOOKS) as TabKey[]).map((key) => ({
  key,
  label: tabName(key, 'other'),
  ...TAB_LOOKS[key],
}))

/** The tab that a board opens on when none is asked for. */
export const DEFAULT_BOARD_TAB: TabKey = 'content'

interface Variant {
  key: string
  label: string
  /** The feature id that switches it on. */
  id: string
}

/** The panes inside the knowledge tab, each with what is generated for it. */
export const KNOWLEDGE_VARIANTS: readonly (Variant & { item: keyof RegenItems })[] = [
  { key: 'map', label: '思维导图', id: 'var:mapBrief', item: 'brief' },
  { key: 'preview', label: '知识清单', id: 'var:previewBrief', item: 'list' },
  { key: 'practice', label: '边学边练', id: 'var:practiceMap', item: 'practice' },
]

export const LESSON_VARIANTS: readonly Variant[] = [
  { key: 'lectureReport', label: '检查结果', id: 'var:lectureReport' },
  { key: 'lectureWrong', label: '错题快讲', id: 'var:lectureWrong' },
  { key: 'homeworkMark', label: '卷面批改', id: 'var:homeworkMark' },
]

const keysOf = <K extends string>(rows: readonly { key: K }[]): K[] => rows.map(({ key }) => key)

/** What the pupil tells before homework counts as done, unless the settings let him skip it. */
export type Gate = 'summary' | 'quiz'

interface Profile {
  tabs: TabKey[]
  companion: string[]
  gate: Gate | undefined
}

const MODES = ['silent', 'coach']

const TYPE_PROFILES: Readonly<Record<TypeCode, Profile>> = {
  paper: { tabs: keysOf(ASSIGNMENT_TABS), companion: MODES, gate: 'summary' },
  preview: { tabs: ['content', 'companion', 'submit', 'weak'], companion: MODES, gate: 'quiz' },
  recite: {
    tabs: ['content', 'map', 'companion', 'submit', 'weak'],
    companion: [...MODES, 'recite'],
    gate: 'quiz',
  },
  copy: { tabs: ['content', 'companion', 'submit', 'lesson', 'weak'], companion: MODES, gate: 'quiz' },
  essay: { tabs: ['content', 'companion', 'submit', 'lesson', 'weak'], companion: MODES, gate: 'summary' },
  reading: { tabs: ['content', 'companion', 'submit', 'weak'], companion: MODES, gate: 'quiz' },
  other: { tabs: keysOf(ASSIGNMENT_TABS), companion: MODES, gate: undefined },
}

/** How the settings name the handling that a new type takes over. */
export const TYPE_HANDLING_LABELS: Readonly<Record<TypeCode, string>> = {
  paper: '按试卷/练习',
  preview: '按预习',
  copy: '按抄写',
  essay: '按作文',
  reading: '按阅读',
  recite: '按背诵',
  other: '按其他（通用）',
}

export type TypeFeatures = Readonly<Record<string, Partial<TypeFeatureSet>>> | null | undefined

export const useTypeFeatures = (): TypeFeatures => useSettings((settings) => settings?.typeFeatures)

/** The code of a type where there is one; names that nothing recognises have none. */
export function knownCode(type: string): TypeCode | undefined {
  const code = canonicalTypeId(type)
  return isTypeCode(code) ? code : undefined
}

/** What the settings hold for the type itself, else for the code that it is derived from. */
export const featureEntryOf = (features: TypeFeatures, type: string): Partial<TypeFeatureSet> | undefined =>
  features?.[type] ?? features?.[canonicalTypeId(type)]

const profileOf = (type: string): Profile | undefined => {
  const code = knownCode(type)
  return code && TYPE_PROFILES[code]
}

/** The gate that fits the type, whether it is asked for or only offered. */
export const gateOf = (type: string): Gate | undefined => profileOf(type)?.gate

/** The complete features of a type. A stored list counts even when it is empty: the pupil switched everything off. */
export function resolveTypeFeature(features: TypeFeatures, type: string): TypeFeatureSet {
  const entry = featureEntryOf(features, type)
  const profile = profileOf(type)
  const doneQuiz = entry?.doneQuiz ?? (profile?.gate === 'quiz' || undefined)
  const doneSummary = entry?.doneSummary ?? (profile?.gate === 'summary' || undefined)
  return {
    tabs: [...(entry?.tabs ?? profile?.tabs ?? keysOf(ASSIGNMENT_TABS))],
    companion: [...(entry?.companion ?? profile?.companion ?? MODES)],
    knowledge: [...(entry?.knowledge ?? keysOf(KNOWLEDGE_VARIANTS))],
    lesson: [...(entry?.lesson ?? keysOf(LESSON_VARIANTS))],
    ...(doneQuiz !== undefined && { doneQuiz }),
    ...(doneSummary !== undefined && { doneSummary }),
    ...(entry?.uploads && { uploads: [...entry.uploads] }),
    sendParent: entry?.sendParent ?? true,
  }
}

/** The map with some features of one type changed; the first change of a type stores its whole set. */
export const setTypeFeatures = (
  features: TypeFeatures,
  type: string,
  patch: Partial<TypeFeatureSet>,
): Record<string, TypeFeatureSet> => ({
  ...(features as Record<string, TypeFeatureSet> | undefined),
  [type]: { ...resolveTypeFeature(features, type), ...patch },
})

export const toggleListItem = (list: readonly string[], key: string, on: boolean): string[] =>
  on ? [...new Set([...list, key])] : list.filter((item) => item !== key)

/** Papers are never done without photos of the answers. */
export const isPaperType = (type: string): boolean => knownCode(type) === 'paper'

/**
 * What no choice of the pupil takes away, because homework of the type could never be finished without it, or never be
 * checked. `tabs` are those of the type.
 */
export const isIndispensable = (
  type: string,
  list: string,
  key: string,
  tabs: readonly string[] = [],
): boolean =>
  (list === 'tabs' && key === 'submit') ||
  (list === 'uploads' && key === 'capture' && (isPaperType(type) || tabs.includes('lesson')))

/** One id for each tab and pane that the type has. */
export function typeFeatureIds(features: TypeFeatures, type: string): Set<string> {
  const { tabs, knowledge, lesson } = resolveTypeFeature(features, type)
  const idsOf = (rows: readonly Variant[], keys: string[]) =>
    rows.filter(({ key }) => keys.includes(key)).map(({ id }) => id)
  return new Set([
    ...tabs.map((key) => `tab:${key}`),
    ...idsOf(KNOWLEDGE_VARIANTS, knowledge),
    ...idsOf(LESSON_VARIANTS, lesson),
  ])
}

export const sendParentFor = (features: TypeFeatures, type: string): boolean =>
  resolveTypeFeature(features, type).sendParent

/** By the id alone, so that a type which the pupil renames is handled as before. */
export const flowOf = (type: string): 'recite' | 'paper' =>
  codeOfTypeId(type) === 'recite' ? 'recite' : 'paper'

/** The tabs of a type's board with their labels; a type with everything switched off keeps those of its profile. */
export function boardTabsFor(type: string, features: TypeFeatures): BoardTab[] {
  const ids = typeFeatureIds(features, type)
  const keys: readonly string[] | undefined = ids.size
    ? resolveTypeFeature(features, type).tabs
    : profileOf(type)?.tabs
  return ASSIGNMENT_TABS.filter(
    ({ key }) => !keys || keys.includes(key) || isIndispensable(type, 'tabs', key),
  ).map((tab) => ({
    ...tab,
    label: tabName(tab.key, type),
  }))
}

export const hasTab = (features: TypeFeatures, type: string, tab: TabKey): boolean =>
  boardTabsFor(type, features).some(({ key }) => key === tab)

/** Whether homework of the type gets a report on its answers, so that texts may speak of it. */
export const isChecked = (features: TypeFeatures, type: string): boolean =>
  hasTab(features, type, 'lesson') && typeFeatureIds(features, type).has('var:lectureReport')

/** Whether that happens as soon as its answers are there. */
export const isCheckedByItself = (
  { type, autoExec }: Pick<Assignment, 'type' | 'autoExec'>,
  settings: AppSettings | undefined,
): boolean => isChecked(settings?.typeFeatures, type) && resolveAutoExec({ autoExec }, settings).lectureReport

export const useIsCheckedByItself = (type: string): boolean =>
  useSettings((settings) => isCheckedByItself({ type }, settings))

/** What is ticked for homework that was done before it was registered. */
export const useDoneBeforeLabel = (type: string): string =>
  useIsCheckedByItself(type) ? '登记前已做完（直接检查）' : '登记前已做完'
