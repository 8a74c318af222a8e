import { isRecognised } from '../../common/assignment/recognised'
import { UNKNOWN_SUBJECT } from '../../common/assignment/subjects'
import type { ClassifiedGroup } from '../../common/records/assignment'
import { areNeighbours, areToldApart, mergeClassifiedGroups, nameOf, pairsOf, type Pair } from './groups'

/** Whether photos of other homeworks lie between those of one. */
const areMixed = (homeworks: readonly ClassifiedGroup[]): boolean =>
  homeworks.some(
    ({ imageIndexes }) => Math.max(...imageIndexes) - Math.min(...imageIndexes) >= imageIndexes.length,
  )

/** Whether the titles have two characters in common; one that says nothing speaks against nothing. */
function shareWord([a, b]: Pair): boolean {
  const [name, other] = [nameOf(a), nameOf(b)]
  if (!name || !other) return true
  return Array.from(name.slice(1), (_, at) => name.slice(at, at + 2)).some((word) => other.includes(word))
}

/**
 * How much speaks for two groups being one homework. Most pupils photograph one homework after the other, so one that
 * goes on in the next batch is likely. Where others lie in between, or the type is another, it is worth a request only
 * when the photos are mixed anyway, the titles share a word, or the later photos may be the answers to the earlier ones.
 */
function likelihood(pair: Pair, isMixed: boolean): 0 | 1 | 2 {
  const [a, b] = pair
  if (!isRecognised(a) || !isRecognised(b)) return 0
  const isNext = areNeighbours(pair)
  if (a.subject !== b.subject) {
    const isUnknown = a.subject === UNKNOWN_SUBJECT || b.subject === UNKNOWN_SUBJECT
    return isUnknown && isNext ? 2 : 0
  }
  const isSameType = a.type === b.type
  if (a.subject === UNKNOWN_SUBJECT || (!isNext && !isSameType)) return 0
  if (isNext && isSameType) return 2
  const [earlier, later] = a.imageIndexes[0]! < b.imageIndexes[0]! ? [a, b] : [b, a]
  return isMixed || shareWord(pair) || (later.isDone && !earlier.isDone) ? 1 : 0
}

/**
 * Photos of two or three groups that may be one homework, for a model to see them together. None when nothing is in
 * doubt.
 */
export function photosInDoubt(replies: readonly (readonly ClassifiedGroup[])[]): number[] {
  const homeworks = mergeClassifiedGroups(replies)
  const isMixed = areMixed(homeworks)
  const doubts = pairsOf(homeworks)
    .filter((pair) => !areToldApart(replies, pair))
    .map((pair) => ({ pair, weight: likelihood(pair, isMixed) }))
    .filter(({ weight }) => weight > 0)
    .sort((a, b) => b.weight - a.weight)
  if (!doubts[0]) return []
  const { pair } = doubts[0]
  /** A third photo costs no further request. */
  const gain = (third: ClassifiedGroup) =>
    doubts
      .filter((one) => one.pair.includes(third) && one.pair.some((part) => pair.includes(part)))
      .reduce((sum, { weight }) => sum + weight, 0)
  const [third] = homeworks
    .filter((one) => !pair.includes(one) && gain(one) > 0)
    .sort((a, b) => gain(b) - gain(a))
  const asked = third ? [...pair, third] : pair
  return asked.map((one) => placeToShow(one, asked)).sort((a, b) => a - b)
}

/** Pages that follow each other tell most; else the first one, which has the heading. */
function placeToShow(own: ClassifiedGroup, asked: readonly ClassifiedGroup[]): number {
  const others = asked.flatMap((one) => (one === own ? [] : one.imageIndexes))
  const isBeside = (place: number) => others.includes(place - 1) || others.includes(place + 1)
  return own.imageIndexes.find(isBeside) ?? own.imageIndexes[0]!
}
