import type { WrongItem } from '../records/study'
import { numeralValue } from '../text/chinese'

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

/** Other numbers are another exercise. */
function differ({ asked: a = '' }: Asked, { asked: b = '' }: Asked): boolean {
  const [numbers, others] = [numbersIn(a), numbersIn(b)]
  return numbers.length > 0 && others.length > 0 && !numbers.some((number) => others.includes(number))
}

/** How much two reports say the same about what a question asks, from 0 to 1. */
function likeness(one: Asked, other: Asked): number {
  const [words, others] = [wordsIn(one.asked ?? ''), wordsIn(other.asked ?? '')]
  if (differ(one, other) || words.size === 0 || others.size === 0) return 0
  return (2 * [...words].filter((word) => others.has(word)).length) / (words.size + others.size)
}

/** Reports word it anew each time, so that little has to agree where the photo is the same. */
const ALIKE = 0.55
const ALIKE_ON_PHOTO = 0.3
/** On a page that others prove to be the same one. */
const ALIKE_ON_PAGE = 0.15
/** Where both photos are there, a correction beside the old page has to say the very same. */
const ALIKE_BESIDE = 0.8

/** What a label numbers: 第一题（2）, 第1题(2) and 一、2 are the same. */
const numberOf = ({ question }: Asked): string =>
  bare(question)
    .replace(REPEATED, '')
    .normalize('NFKC')
    .replace(/[一二三四五六七八九十]{1,3}/g, (numeral) => String(numeralValue(numeral) || numeral))
    .replace(/[^\p{L}\p{N}]|[第大小题]/gu, ' ')
    .trim()
    .replace(/\s+/g, ' ')

/** The page that a question stands on. */
const photoOf = ({ photos }: Asked): string => photos?.at(-1) ?? ''

/** Whether one of the markings had the photos of both questions. */
const areSideBySide = (a: Asked, b: Asked): boolean =>
  !!a.photos?.includes(photoOf(b)) || !!b.photos?.includes(photoOf(a))

/** 0 for different questions; the more, the surer they are the same one. */
function sameness(a: Asked, b: Asked): number {
  if (!a.photos?.length || !b.photos?.length) return bare(a.questionText) === bare(b.questionText) ? 1 : 0
  const [one, other] = [bare(a.question), bare(b.question)]
  const areSamePhotos = a.photos.join('\n') === b.photos.join('\n')
  if (areSamePhotos && one === other) return 4
  if (numberOf(a) !== numberOf(b)) return 0
  const alike = likeness(a, b)
  if (photoOf(a) === photoOf(b)) {
    if (!areSamePhotos && one === other && !REPEATED.test(one)) return 3
    return alike >= ALIKE_ON_PHOTO ? 2 + alike : 0
  }
  // The page was taken anew. Beside a photo that is still there, only what asks the very same is its correction.
  return alike >= (areSideBySide(a, b) ? ALIKE_BESIDE : ALIKE) ? 1 + alike : 0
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
  const take = (item: T, before: T) => {
    if (found.has(item) || taken.has(before)) return
    found.set(item, before)
    taken.add(before)
  }
  for (const { item, before } of pairs) take(item, before)
  const anew = pagesTakenAnew(earlier, items)
  for (const item of items) {
    const before = earlier.filter(
      (one) =>
        !taken.has(one) &&
        anew.has(pageKey(one, item)) &&
        numberOf(one) === numberOf(item) &&
        likeness(one, item) >= ALIKE_ON_PAGE,
    )
    if (before.length === 1) take(item, before[0]!)
  }
  return found
}

const pageKey = (before: Asked, item: Asked): string => `${photoOf(before)}\n${photoOf(item)}`

/** Two photos that ask for the same under the same number show one page, so that its others need less in common. */
function pagesTakenAnew(earlier: readonly Asked[], items: readonly Asked[]): Set<string> {
  const proofs = new Map<string, number>()
  for (const item of items) {
    for (const before of earlier) {
      const [photo, another] = [photoOf(before), photoOf(item)]
      if (!photo || !another || photo === another || numberOf(before) !== numberOf(item)) continue
      const key = pageKey(before, item)
      const alike = likeness(before, item)
      // Beside a photo that is still there, one chance likeness proves nothing.
      const proof = alike < ALIKE ? 0 : alike >= ALIKE_BESIDE || !areSideBySide(before, item) ? 2 : 1
      proofs.set(key, (proofs.get(key) ?? 0) + proof)
    }
  }
  return new Set([...proofs].flatMap(([key, proof]) => (proof > 1 ? [key] : [])))
}
