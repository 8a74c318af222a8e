/*
 * Renders the two lists to choose from: weeks of homework and collected maps. Both are told what
 * is chosen and report a pick through onPick, so the selection lives with the caller. The
 * favourites also keep their own state for the rename dialog, and pass renaming and removal on to
 * the functions that come with the favourites.
 */
import { BUTTONS } from '../../common/names'
import { useState } from 'react'
import { addDays, mondayOf } from '../../common/time/days'
import type { FavoriteItem } from '../../common/records/study'
import { IconButton } from '../ui/controls/Button'
import { List, ListRow } from '../ui/controls/List'
import { Problem } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { requestErrorText } from '../window/requestError'
import { showToast } from '../window/toast'
import { RenameDialog } from './RenameDialog'
import type { useFavorites } from './useFavorites'
import type { Week } from './useWeek'
import { weekRangeLabel } from './weeks'
import styles from './KnowledgeBaseView.module.css'

/** What a label without its year leaves open. */
function nearness(from: string, thisMonday: string): string | undefined {
  // The two nearest weeks are named before years are compared, so the current week is still 本周
  // when it spans New Year.
  if (from === thisMonday) return '本周'
  if (from === addDays(thisMonday, -7)) return '上周'
  // Across the turn of the year it has both years.
  if (from.slice(0, 4) !== addDays(from, 6).slice(0, 4)) return undefined
  // Seen from a Monday in 2026, a week from 2025-03-03 gets 2025 年, and one from 2026-02-16 gets
  // nothing.
  return from.slice(0, 4) === thisMonday.slice(0, 4) ? undefined : `${from.slice(0, 4)} 年`
}

/** With the years it takes two lines, the second from the second day on. */
function WeekTitle({ from, to }: { from: string; to: string }) {
  // The label is cut at its first hyphen so that a line can break there. A label such as
  // 2026-03-08 has more hyphens, and joining the rest with them keeps its text whole.
  const [first, ...rest] = weekRangeLabel(from, to).split('-')
  return (
    <span className={styles.range}>
      {first}-<wbr />
      {rest.join('-')}
    </span>
  )
}

type WeekListProps = {
  week: Week
  /** Until then nobody knows how much homework a week has. */
  loaded: boolean
  /** The merged map is shown, which has no headings of single days. */
  merged: boolean
  onPick: (from: string) => void
}

export function WeekList({ week, loaded, merged, onPick }: WeekListProps) {
  // Worked out anew at each rendering, and compared as text with the first day of each week.
  const thisMonday = mondayOf()
  return (
    <>
      <List aria-label="按周" className={styles.list}>
        {week.weeks.map(({ from, to, count }) => (
          <ListRow
            key={from}
            data-act="kbv-week"
            data-week={from}
            title={<WeekTitle from={from} to={to} />}
            meta={nearness(from, thisMonday)}
            on={from === week.from}
            onPick={() => onPick(from)}
          >
            <span title={`${from} ~ ${to}${loaded ? ` · ${count} 份作业` : ''}`} className={styles.count}>
              {loaded && count}
            </span>
          </ListRow>
        ))}
      </List>
      {week.map.used > 0 && !merged && <p className={styles.remark}>点图上作业的标题，就能打开那份作业。</p>}
      {week.map.skipped > 0 && (
        <p data-act="kbv-skipped" className={styles.remark}>
          {`这一周还有 ${week.map.skipped} 份作业没生成思维导图，没拼进这张图。`}
        </p>
      )}
    </>
  )
}

type FavoriteListProps = {
  favorites: ReturnType<typeof useFavorites>
  chosen: string
  onPick: (id: string) => void
}

export function FavoriteList({ favorites, chosen, onPick }: FavoriteListProps) {
  const { list, problem, rename, remove } = favorites
  const [renamed, setRenamed] = useState<FavoriteItem>()
  // The selection is cleared only once the removal has succeeded and only if the removed map was
  // the chosen one. After a failure the choice stays and a toast gives the reason.
  const drop = async (id: string) => {
    try {
      await remove(id)
      if (id === chosen) onPick('')
    } catch (error) {
      showToast(requestErrorText(error))
    }
  }
  // No list yet is different from an empty one: here only a problem is shown, if there is one, and
  // the hint on collecting waits until the list is known to be empty.
  if (!list) {
    return (
      problem && (
        <Problem data-act="kbv-fav-error" className={styles.remark}>
          {problem}
        </Problem>
      )
    )
  }
  if (!list.length) {
    return (
      <p className={styles.remark}>{`还没有收藏。在对话里点导图上的「${BUTTONS.collect}」即可收到这里。`}</p>
    )
  }
  // The rename dialog is mounted only while renamed is set. Closing it unmounts it, so the next
  // one starts with the name of its own favourite instead of text left from before.
  return (
    <List aria-label="收藏的导图" className={styles.list}>
      {list.map((favorite) => (
        <ListRow
          key={favorite.id}
          data-act="kbv-fav"
          data-fav={favorite.id}
          title={favorite.name}
          on={favorite.id === chosen}
          onPick={() => onPick(favorite.id)}
        >
          <IconButton size="s" label="重命名" data-act="kbv-fav-rename" onClick={() => setRenamed(favorite)}>
            ✎
          </IconButton>
          <IconButton
            size="s"
            label="删除"
            data-act="kbv-fav-remove"
            // The next favourite slides under the second press.
            onClick={single(() => void drop(favorite.id))}
          >
            ✕
          </IconButton>
        </ListRow>
      ))}
      {renamed && (
        <RenameDialog
          favorite={renamed}
          onName={(name) => rename(renamed.id, name)}
          onClose={() => setRenamed(undefined)}
        />
      )}
    </List>
  )
}
