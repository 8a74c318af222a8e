import type { ClassifiedGroup } from '../../common/records/assignment'
import { memberOf, rowsWith, textOf, type Members } from '../../common/replies/members'
import { truthOf } from '../../common/replies/verdicts'
import { readJson } from '../../common/replies/json'
import { normalizeAssignmentType, normalizeSubject, UNKNOWN_SUBJECT } from './names'

/**
 * Readers of a classification. The model sees a batch of `count` photos that begins at `offset` of the whole
 * list; whatever it answers, every photo ends up in exactly one group, since a lost photo goes unnoticed.
 */

/** Stands for a title until the pupil or a later reading gives one. */
export const UNKNOWN_TITLE = '待确认的照片'

const placeholder = (imageIndexes: number[], description: string): ClassifiedGroup => ({
  subject: UNKNOWN_SUBJECT,
  type: 'other',
  title: UNKNOWN_TITLE,
  description,
  imageIndexes,
})

const positions = (count: number, offset: number) =>
  Array.from({ length: Math.max(0, count) }, (_, i) => offset + i)

/** Numbers, also as words of a text such as "第1张、第2张". */
const numbersIn = (value: unknown): number[] =>
  typeof value === 'number' ? [value] : (String(value).match(/\d{1,3}/g) ?? []).map(Number)

const indexesOf = (group: Members): number[] => {
  const value = memberOf(group, 'imageIndexes')
  return (Array.isArray(value) ? (value as unknown[]) : [value ?? '']).flatMap(numbersIn)
}

/** Asked to count from 0, models count from 1 as well; it shows when every photo has its place that way. */
function firstIndex(list: Members[], count: number): 0 | 1 {
  const named = new Set(list.flatMap(indexesOf))
  const isFromOne = named.size === count && positions(count, 1).every((index) => named.has(index))
  return isFromOne ? 1 : 0
}

/** The groups as the reply gives them, with places in the whole list; what can't be a place is dropped. */
function normalizeClassifiedGroups(reply: unknown, count: number, offset = 0): ClassifiedGroup[] {
  const list = rowsWith(reply, 'imageIndexes', 'subject')
  const from = firstIndex(list, count)
  return list.map((group) => {
    const { confidence } = group
    const done = truthOf(memberOf(group, 'isDone'))
    return {
      subject: normalizeSubject(memberOf(group, 'subject')),
      type: normalizeAssignmentType(memberOf(group, 'type')),
      title: textOf(memberOf(group, 'title')),
      description: textOf(memberOf(group, 'description')),
      imageIndexes: indexesOf(group)
        .map((index) => index - from)
        .filter((index) => index >= 0 && index < count)
        .map((index) => Math.trunc(index) + offset),
      ...(typeof confidence === 'number' && { confidence }),
      ...(done !== undefined && { isDone: done }),
    }
  })
}

/** Leaves each photo with the first group that claims it and puts the forgotten ones into a group to see. */
function reconcileImageIndexes(
  groups: ClassifiedGroup[],
  count: number,
  offset = 0,
): { groups: ClassifiedGroup[]; missing: number[] } {
  const left = new Set(positions(count, offset))
  const claimed = groups.map((group) => ({
    ...group,
    imageIndexes: group.imageIndexes.filter((index) => left.delete(index)),
  }))
  const missing = [...left]
  if (missing.length > 0) {
    claimed.push(placeholder(missing, '这张照片没能识别出科目，请点"改科目"手动填一下'))
  }
  return { groups: claimed, missing }
}

function emptyPlaceholderGroups(count: number, offset = 0): ClassifiedGroup[] {
  if (!(count > 0)) return []
  return [placeholder(positions(count, offset), '这批照片没能识别出作业类型，请点"改科目"手动填一下')]
}

interface BatchGroups {
  groups: ClassifiedGroup[]
  /** Photos that the model did not sort. */
  missing: number[]
  parseOk: boolean
}

export function parseClassifiedGroups(raw: string, count: number, offset = 0): BatchGroups {
  const reply = readJson(raw)
  if (reply === null) {
    return {
      groups: emptyPlaceholderGroups(count, offset),
      missing: positions(count, offset),
      parseOk: false,
    }
  }
  const groups = normalizeClassifiedGroups(reply, count, offset)
  return { ...reconcileImageIndexes(groups, count, offset), parseOk: true }
}

/** Joins groups of exactly the same subject and type, which came from different batches. */
export function mergeClassifiedGroups(groups: ClassifiedGroup[]): ClassifiedGroup[] {
  const merged = new Map<string, ClassifiedGroup>()
  for (const group of groups) {
    const key = `${group.subject}|${group.type}`
    const first = merged.get(key)
    if (!first) {
      merged.set(key, { ...group, imageIndexes: [...group.imageIndexes] })
      continue
    }
    const all = new Set([...first.imageIndexes, ...group.imageIndexes])
    first.imageIndexes = [...all].sort((a, b) => a - b)
    first.title ||= group.title
    first.description ||= group.description
    if (group.isDone) first.isDone = true
  }
  return [...merged.values()]
}
