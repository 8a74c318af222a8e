/** The questions of a bag as a page that can be asked about, with one conversation for each subject. */
import { ASK_BAG_TALK, type AskBagItem } from '../../common/records/study'
import { subjectLabel } from './contents'

export interface BagRecord {
  id: string
  subject: string
  title: string
  content: string
  /** As the content counts them. */
  items: readonly AskBagItem[]
}

const bagTitle = (subject: string): string => `${subject ? subjectLabel(subject) : '全部'} 疑问袋`

/** Nothing while no question of the subject is open. */
export function bagRecord(subject: string, open: readonly AskBagItem[]): BagRecord | undefined {
  if (!open.length) return undefined
  return {
    id: `${ASK_BAG_TALK}${subject ? subjectLabel(subject) : 'all'}`,
    subject: subject.trim() || '综合',
    title: bagTitle(subject),
    items: open,
    content: [
      `学生攒着还没解决的疑问（共 ${open.length} 条）：`,
      ...open.map(({ text }, at) => `${at + 1}. ${text}`),
    ].join('\n'),
  }
}
