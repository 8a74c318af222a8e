import type { WrongItem } from '../records/study'
import { ENOUGH, pairUp, traitsOf, type Told } from './samePage'

/** Tells which questions of two checks are the same one, so that what the pupil wrote about it moves on. */

export type Asked = Pick<WrongItem, 'question' | 'photos' | 'asked' | 'right' | 'studentAnswer'>

/** The page that a question stands on; items of earlier versions don't tell. */
const photoOf = ({ photos }: Asked): string => photos?.at(-1) ?? ''

const toldOf = <T extends Asked>(of: T): Told & { of: T } => ({
  of,
  label: of.question,
  asked: of.asked ?? '',
  way: '',
  right: of.right ?? '',
  answer: /未作答|看不清/.test(of.studentAnswer ?? '') ? '' : of.studentAnswer,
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
  const has = (list: readonly T[], photo: string) => list.some(({ photos }) => photos?.includes(photo))
  const enoughFor = (old: string, photo: string) => {
    if (!old || !photo) return -Infinity
    return has(items, old) || has(earlier, photo) ? ENOUGH.beside : ENOUGH.anew
  }
  const pages = byPhoto(items)
  const compared = byPhoto(earlier).flatMap((old) =>
    pages.map(({ photo, traits }) => {
      const { pairs, points } = pairUp(old.traits, traits)
      const isSame = old.photo === photo
      return { pairs, points: isSame ? Infinity : points, enough: enoughFor(old.photo, photo) }
    }),
  )
  const found = new Map<T, T>()
  const taken = new Set<T>()
  for (const { pairs, points, enough } of compared.sort((a, b) => b.points - a.points)) {
    for (const { before, item } of points >= enough ? pairs : []) {
      if (found.has(item.of) || taken.has(before.of)) continue
      found.set(item.of, before.of)
      taken.add(before.of)
    }
  }
  return found
}
