import type { WrongItem } from '../records/study'

type Asked = Pick<WrongItem, 'question' | 'questionText' | 'photos' | 'asked'>

/** Models write 第1题 as well as 第 1 题. */
const bare = (text: string | undefined) => text?.replace(/\s/g, '') ?? ''

/** Set where an earlier page has the same number; how often depends on those pages. */
const REPEATED = /（第\d+个）/

/** Stand in every question, or only in how a report puts it. */
const COMMON_WORDS = new Set('的是多少求这个一怎么算把将题目要从用出在和与有为问它他写')
const numbersIn = (text: string): string[] => text.match(/\d+(?:\.\d+)?/g) ?? []
const wordsIn = (text: string): Set<string> =>
  new Set(
    (text.slice(0, 600).match(/\d+(?:\.\d+)?|[a-z]+|\p{L}/giu) ?? []).filter(
      (word) => !COMMON_WORDS.has(word),
    ),
  )

/** How much two reports say the same about what a question asks, from 0 to 1. Other numbers are another exercise. */
function likeness({ asked: a = '' }: Asked, { asked: b = '' }: Asked): number {
  const [words, others] = [wordsIn(a), wordsIn(b)]
  const [numbers, otherNumbers] = [numbersIn(a), numbersIn(b)]
  const isOther =
    numbers.length > 0 && otherNumbers.length > 0 && !numbers.some((number) => otherNumbers.includes(number))
  if (isOther || words.size === 0 || others.size === 0) return 0
  return (2 * [...words].filter((word) => others.has(word)).length) / (words.size + others.size)
}

/** Reports word it anew each time, so that little has to agree where the photo is the same. */
const ALIKE = 0.55
const ALIKE_ON_PHOTO = 0.3

/** 0 for different questions; the more, the surer they are the same one. */
function sameness(a: Asked, b: Asked): number {
  if (!a.photos?.length || !b.photos?.length) return bare(a.questionText) === bare(b.questionText) ? 1 : 0
  const [one, other] = [bare(a.question), bare(b.question)]
  if (a.photos.join('\n') === b.photos.join('\n')) return one === other ? 4 : 0
  if (one.replace(REPEATED, '') !== other.replace(REPEATED, '')) return 0
  const [photo, another] = [a.photos.at(-1)!, b.photos.at(-1)!]
  const alike = likeness(a, b)
  if (photo === another) {
    if (!REPEATED.test(one + other)) return 3
    return alike >= ALIKE_ON_PHOTO ? 2 + alike : 0
  }
  // The page was taken anew. While the photo of a question is still there, none on another photo is it.
  const isThere = a.photos.includes(another) || b.photos.includes(photo)
  return !isThere && alike >= ALIKE ? 1 + alike : 0
}

/**
 * Whether items of two markings are about the same question. Papers number theirs alike, so that a number only tells on
 * the same photo; a page that was photographed anew, as after a correction, asks the same in much the same words.
 */
export const isSameQuestion = (a: Asked, b: Asked): boolean => sameness(a, b) > 0

/** By each new item, the earlier one of the same question; none belongs to two of them. */
export function sameQuestions<T extends Asked>(earlier: readonly T[], items: readonly T[]): Map<T, T> {
  const pairs = items
    .flatMap((item) => earlier.map((before) => ({ item, before, same: sameness(before, item) })))
    .filter(({ same }) => same > 0)
    .sort((a, b) => b.same - a.same)
  const found = new Map<T, T>()
  const taken = new Set<T>()
  for (const { item, before } of pairs) {
    if (found.has(item) || taken.has(before)) continue
    found.set(item, before)
    taken.add(before)
  }
  return found
}
