import { isRecognised, UNKNOWN_TITLE } from '../../common/assignment/recognised'
import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { memberOf, rowsWith, textOf, type Members } from '../../common/replies/members'
import { truthOf } from '../../common/replies/verdicts'
import { readJson } from '../../common/replies/json'
import { normalizeAssignmentType, subjectOfWork } from './names'

/**
 * Readers of a classification. The model sees a batch of `count` photos that begins at `offset` of the whole
 * list; whatever it answers, every photo ends up in exactly one group, since a lost photo goes unnoticed.
 */

export const placeholder = (imageIndexes: number[], description: string): ClassifiedGroup => ({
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
function normalizeClassifiedGroups(
  reply: unknown,
  count: number,
  offset: number,
  subjects?: readonly string[],
): ClassifiedGroup[] {
  const list = rowsWith(reply, 'imageIndexes', 'subject')
  const from = firstIndex(list, count)
  return list.map((group) => {
    const { confidence } = group
    const done = doneOf(memberOf(group, 'isDone'))
    const title = titleIn(memberOf(group, 'title'))
    return {
      subject: subjectOfWork(memberOf(group, 'subject'), title, subjects),
      type: normalizeAssignmentType(memberOf(group, 'type')),
      title,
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

/** `subjects` are those of the family's list. */
export function parseClassifiedGroups(
  raw: string,
  count: number,
  offset = 0,
  subjects?: readonly string[],
): BatchGroups {
  const reply = readJson(raw)
  if (reply === null) {
    return {
      groups: emptyPlaceholderGroups(count, offset),
      missing: positions(count, offset),
      parseOk: false,
    }
  }
  const groups = normalizeClassifiedGroups(reply, count, offset, subjects)
  return { ...reconcileImageIndexes(groups, count, offset), parseOk: true }
}

type Reply = readonly ClassifiedGroup[]
export type Pair = [ClassifiedGroup, ClassifiedGroup]

export const pairsOf = (groups: readonly ClassifiedGroup[]): Pair[] =>
  groups.flatMap((one, at) => groups.slice(at + 1).map((other): Pair => [one, other]))

const PAGES =
  /第?\s{0,9}[\d一二三四五六七八九十]{1,4}(?:\s{0,9}[-~～—到至、和]\s{0,9}[\d一二三四五六七八九十]{1,4}){0,9}\s{0,9}[页面]|\bpp?\.?\s*\d{1,4}(?:\s*[-~～、]\s*p?\d{1,4}){0,9}/gi

/** What a title says apart from subject, pages and marks. */
export const nameOf = ({ title, subject }: ClassifiedGroup): string =>
  title
    .replace(PAGES, '')
    .replace(subject, '')
    .replace(/[\s\p{P}]/gu, '')

/** Whether a photo of the one comes right after a photo of the other. */
export const areNeighbours = ([a, b]: Pair): boolean =>
  a.imageIndexes.some((place) => b.imageIndexes.some((other) => Math.abs(place - other) === 1))

const meet = (a: ClassifiedGroup, b: ClassifiedGroup) =>
  a.imageIndexes.some((place) => b.imageIndexes.includes(place))

/** Whether a reply that saw photos of both put them into two groups. */
export const areToldApart = (replies: readonly Reply[], [a, b]: Pair): boolean =>
  replies.some((reply) => {
    const one = reply.find((group) => meet(group, a))
    const other = reply.find((group) => meet(group, b))
    return one && other && one !== other
  })

/** Whether nothing that was read of two groups tells them apart. */
function areAlike(pair: Pair): boolean {
  const [a, b] = pair
  if (a.subject !== b.subject || a.type !== b.type || !a.isDone !== !b.isDone) return false
  const [name, other] = [nameOf(a), nameOf(b)]
  if (areNeighbours(pair)) return name.includes(other) || other.includes(name)
  return name !== '' && name === other
}

/** The first group that knows its subject names the homework; the whole is done if a part of it is. */
const joined = (groups: ClassifiedGroup[]): ClassifiedGroup =>
  groups.reduce((before, group) => {
    const isNamed = before.subject !== UNKNOWN_SUBJECT || group.subject === UNKNOWN_SUBJECT
    const [names, other] = isNamed ? [before, group] : [group, before]
    return {
      ...names,
      title: names.title || other.title,
      description: names.description || other.description,
      imageIndexes: [...new Set([...before.imageIndexes, ...group.imageIndexes])].sort((a, b) => a - b),
      ...((before.isDone || group.isDone) && { isDone: true }),
    }
  })

/**
 * One homework from all that was recognised on its photos, called by the first group that tells what it is: a cover
 * names a book at most, and often no subject.
 */
export function asOneHomework(reply: Reply): ClassifiedGroup[] {
  const groups = reply.filter(({ imageIndexes }) => imageIndexes.length > 0)
  const { subject } = groups.find((group) => group.subject !== UNKNOWN_SUBJECT) ?? {}
  const ofSubject = groups.filter((group) => !subject || group.subject === subject)
  const first = ofSubject.find(({ type }) => type !== 'other') ?? ofSubject[0]
  const others = [...new Set([...ofSubject, ...groups])].filter((group) => group !== first)
  const named = others.map((group) => (isRecognised(group) ? group : { ...group, title: '' }))
  return first ? [joined([first, ...named])] : []
}

/**
 * Makes homeworks of the groups of several replies, each of which saw a few photos only. Groups that hold the same
 * photo are one homework. Two homeworks that become one are marked and counted as one, so that others are joined only
 * when nothing speaks against it. A group without photos is none.
 */
export function mergeClassifiedGroups(replies: readonly Reply[]): ClassifiedGroup[] {
  let homeworks: ClassifiedGroup[] = []
  /** Puts one homework in the place of the first of its parts. */
  const put = (parts: ClassifiedGroup[]) => {
    const at = homeworks.findIndex((one) => parts.includes(one))
    const others = homeworks.filter((one) => !parts.includes(one))
    homeworks = others.toSpliced(at < 0 ? others.length : at, 0, joined(parts))
  }
  for (const group of replies.flat()) {
    if (group.imageIndexes.length > 0) put([...homeworks.filter((one) => meet(one, group)), group])
  }
  for (;;) {
    const pair = pairsOf(homeworks).find((two) => areAlike(two) && !areToldApart(replies, two))
    if (!pair) return homeworks
    put(pair)
  }
}
