import type { WrongItem } from '../records/study'
import { withoutUnderlines } from '../text/underlined'
import { ENOUGH_EXPECTED, pairUp, traitsOf, type Told } from './samePage'

/** Tells which questions of two checks are the same one, so that what the pupil wrote about it moves on. */

export type Asked = Pick<WrongItem, 'question' | 'photos' | 'asked' | 'right' | 'studentAnswer'>

/** The page that a question stands on; items of earlier versions don't tell. */
const photoOf = ({ photos }: Asked): string => photos?.at(-1) ?? ''

const toldOf = <T extends Asked>(of: T): Told & { of: T } => ({
  of,
  label: of.question,
  asked: withoutUnderlines(of.asked ?? ''),
  way: '',
  right: of.right ?? '',
  written: of.studentAnswer ?? '',
})

function byPhoto<T extends Asked>(items: readonly T[]) {
  const photos = new Set(items.map(photoOf))
  return [...photos].map((photo) => ({
    photo,
    traits: traitsOf(items.filter((item) => photoOf(item) === photo).map(toldOf)),
  }))
}

/**
 * By each new item, the earlier one of the same question; none belongs to two of them. On the same photo its number is
 * enough, however it is written; any other photo has to show the same page.
 */
export function sameQuestions<T extends Asked>(earlier: readonly T[], items: readonly T[]): Map<T, T> {
  const pages = byPhoto(items)
  const compared = byPhoto(earlier).flatMap((old) =>
    pages.map(({ photo, traits }) => {
      const { pairs, points } = pairUp(old.traits, traits)
      const isSame = old.photo === photo
      const mayBe = !old.photo || !photo || points >= ENOUGH_EXPECTED
      return { pairs: isSame || mayBe ? pairs : [], points: isSame ? Infinity : points }
    }),
  )
  const found = new Map<T, T>()
  const taken = new Set<T>()
  for (const { pairs } of compared.sort((a, b) => b.points - a.points)) {
    for (const { before, item } of pairs) {
      if (found.has(item.of) || taken.has(before.of)) continue
      found.set(item.of, before.of)
      taken.add(before.of)
    }
  }
  return found
}
