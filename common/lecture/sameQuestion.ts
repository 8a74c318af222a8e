import type { WrongItem } from '../records/study'

type Asked = Pick<WrongItem, 'question' | 'questionText' | 'photos'>

/** Models write 第1题 as well as 第 1 题. */
const bareHeading = (heading: string | undefined) => heading?.replace(/\s/g, '')

/**
 * Whether items of two markings are about the same question. Papers number theirs alike, so a number only tells while
 * the photos up to the question are those that it was given for. Each report may word the rest of the heading anew,
 * which counts where the photos of an older item aren't known.
 */
export const isSameQuestion = (a: Asked, b: Asked): boolean =>
  a.photos && b.photos
    ? bareHeading(a.question) === bareHeading(b.question) && a.photos.join('\n') === b.photos.join('\n')
    : bareHeading(a.questionText) === bareHeading(b.questionText)
