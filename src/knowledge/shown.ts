/** What stands on the stage of the room: a map, and how it is asked about, exported and kept. */
import type { FavoriteItem } from '../../common/records/study'
import type { AskedMap } from './AskDrawer'
import type { Week } from './useWeek'

const MIXED = '综合'

export interface Shown {
  title: string
  /** Names its conversation. */
  id: string
  subject: string
  /** Nothing while there is no map to show. */
  code?: string
  /** What it is exported as. */
  file: { subject: string; title: string }
  /** What it is called among the favourites. */
  name: string
}

export function shownFavorite(favorite: FavoriteItem | undefined): Shown {
  const name = favorite?.name ?? ''
  return {
    title: favorite ? `${name} 收藏导图` : '收藏导图',
    id: `kbfav:${favorite?.id ?? 'none'}`,
    subject: MIXED,
    code: favorite?.code,
    file: { subject: name, title: name },
    name,
  }
}

/** The merged map has the conversation of its week: it is about the same. */
export function shownWeek(week: Week, subject: string, merged: boolean): Shown {
  const title = `${week.title} 知识大纲`
  return {
    title,
    id: `kbweek:${subject || 'all'}:${week.from || 'none'}`,
    subject: subject || MIXED,
    code: week.map.used > 0 ? (merged ? week.merge.map : week.map.code) : undefined,
    file: { subject: subject || MIXED, title },
    name: merged ? `${week.title} 总图` : title,
  }
}

export const askedMap = ({ id, title, subject, code }: Shown): AskedMap | undefined =>
  code === undefined ? undefined : { id, title, subject, board: { knowledgeMap: code } }
