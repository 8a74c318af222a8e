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

const NO_TITLE =
  /^(?:(?:无|暂无|没有|未知|未命名|无法识别)(?:标题)?|看不清楚?|n\/?a|null|none|undefined|untitled)$/i

/** A title in one line; some models wrap it in quotation marks, repeat its label, or write that there is none. */
function titleIn(value: unknown): string {
  const text = textOf(value).replace(/\s+/g, ' ')
  const bare = text.replace(/^(?:title|标题)\s?[:：]\s?/i, '').replace(/^(["“「'])([^"”」']*)["”」']$/, '$2')
  return NO_TITLE.test(bare) ? '' : bare
}

const doneOf = (value: unknown): boolean | undefined =>
  truthOf(value) ??
  (/^(?:(?:已经?|全部?|都)?(?:完成|[做写]完|做好|做)了?|done|finished|completed?)$/i.test(textOf(value)) ||
    undefined)

/** The groups as the reply gives them, with places in the whole list; what can't be a place is dropped. */
function normalizeClassifiedGroups(reply: unknown, count: number, offset = 0): ClassifiedGroup[] {
  const list = rowsWith(reply, 'imageIndexes', 'subject')
  const from = firstIndex(list, count)
  return list.map((group) => {
    const { confidence } = group
    const done = doneOf(memberOf(group, 'isDone'))
    return {
      subject: normalizeSubject(memberOf(group, 'subject')),
      type: normalizeAssignmentType(memberOf(group, 'type')),
      title: titleIn(memberOf(group, 'title')),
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

const PAGES =
  /第?\s{0,9}[\d一二三四五六七八九十]{1,4}(?:\s{0,9}[-~～—到至、和]\s{0,9}[\d一二三四五六七八九十]{1,4}){0,9}\s{0,9}[页面]|\bpp?\.?\s*\d{1,4}(?:\s*[-~～、]\s*p?\d{1,4}){0,9}/gi

/** What a title says apart from its pages and marks. */
const withoutPages = (title: string): string => title.replace(PAGES, '').replace(/[\s\p{P}]/gu, '')

/** What tells one homework from another: a title such as 解答题 may stand on any page of a paper. */
const OWN_NAMES =
  /《[^《》]{1,30}》|第?[\d一二三四五六七八九十]{1,3}\s?(?:单元|课|章|节|讲|套)|\b(?:unit|lesson|module)\s?\d+/gi
const PART = /[（(][\d一二三四五六七八九十][）)]/

function mayContinue(before: string, title: string): boolean {
  const [part, other] = [PART.exec(before)?.[0], PART.exec(title)?.[0]]
  if (part && other && part !== other) return false
  return (title.match(OWN_NAMES) ?? []).every((name) => before.includes(name))
}

const sameDone = (a: ClassifiedGroup, b: ClassifiedGroup) => !!a.isDone === !!b.isDone

/**
 * Puts the groups of several replies together, each of which saw a few photos only. Two homeworks that become one are
 * marked and counted as one, so groups are joined only when nothing speaks against it.
 */
export function mergeClassifiedGroups(replies: readonly (readonly ClassifiedGroup[])[]): ClassifiedGroup[] {
  const merged: ClassifiedGroup[] = []
  for (const reply of replies) {
    const first = Math.min(...reply.flatMap(({ imageIndexes }) => imageIndexes))
    const earlier = [...merged]
    for (const group of reply) {
      const alike = merged.filter(({ subject, type }) => subject === group.subject && type === group.type)
      const holdsBefore = ({ imageIndexes }: ClassifiedGroup) => imageIndexes.includes(first - 1)
      const continued = group.imageIndexes.includes(first) ? earlier.find(holdsBefore) : undefined
      const joined =
        // Its photos went to another group, so there is nothing left to tell apart.
        group.imageIndexes.length === 0
          ? alike[0]
          : [...alike.filter(holdsBefore), ...alike].find(
              (one) =>
                sameDone(one, group) &&
                (!one.title ||
                  !group.title ||
                  withoutPages(one.title) === withoutPages(group.title) ||
                  (one === continued && mayContinue(one.title, group.title))),
            )
      if (joined) join(joined, group)
      else merged.push({ ...group, imageIndexes: [...group.imageIndexes] })
    }
  }
  return merged
}

function join(into: ClassifiedGroup, group: ClassifiedGroup): void {
  into.imageIndexes = [...new Set([...into.imageIndexes, ...group.imageIndexes])].sort((a, b) => a - b)
  into.title ||= group.title
  into.description ||= group.description
}
