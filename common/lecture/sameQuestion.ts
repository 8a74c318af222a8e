import type { WrongItem } from '../records/study'

type Asked = Pick<WrongItem, 'questionText' | 'photos'>

/** Models write 第1题 as well as 第 1 题. */
const bare = (heading: string | undefined) => heading?.replace(/\s/g, '')

/**
 * Whether items of two markings are about the same question. Papers number theirs alike, so a heading only tells while
 * the photos up to the question are those that it was given for.
 */
export const isSameQuestion = (a: Asked, b: Asked): boolean =>
  bare(a.questionText) === bare(b.questionText) &&
  (!a.photos || !b.photos || a.photos.join('\n') === b.photos.join('\n'))
