import type { Assignment } from '../records/assignment'
import { fnv1a } from '../text/fnv1a'
import { withoutPageNotes } from './pageNotes'

type Written = Pick<Assignment, 'content' | 'contentEditedAt' | 'readText' | 'transcripts'>

/** Of a text that photos gave, or that they may replace; whatever the pupil changes in it makes it his own. */
export const textMark = (text: string): string => `${text.length}-${fnv1a(text).toString(36)}`

/** Whether the pupil wrote or corrected the content, so that no reading of photos may replace it unasked. */
export function isOwnText({ content, contentEditedAt, readText, transcripts }: Written): boolean {
  if (!content?.trim()) return false
  if (readText) return readText !== textMark(content)
  // Records of earlier versions hold no mark, but what was read last.
  const read = transcripts?.texts ?? []
  if (read.length === 0) return !!contentEditedAt || !content.startsWith('【第 1 页】')
  return bare(content) !== bare(read.join('\n'))
}

/** What was made from an earlier text is outdated. */
export const textChangedAt = ({
  contentEditedAt = 0,
  contentReadAt = 0,
}: Pick<Assignment, 'contentEditedAt' | 'contentReadAt'>): number => Math.max(contentEditedAt, contentReadAt)

const bare = (text: string): string => withoutPageNotes(text).replace(/【第 \d+ 页】|\s/g, '')
