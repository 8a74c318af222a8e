import { useState, type ReactNode } from 'react'
import { create } from 'zustand'
import { SearchField } from '../../ui/controls/SearchField'
import { useHere } from '../../ui/layers/here'
import { useNavigation, type ModuleKey } from '../../window/navigation'
import styles from './PageFindBox.module.css'

/** One term for each room: what is typed above one page is found in every page and map that is seen with it. */
const useFindTerms = create<Partial<Record<ModuleKey, string>>>(() => ({}))
export const findTerm = (room: ModuleKey): string => useFindTerms.getState()[room] ?? ''
export const setFindTerm = (room: ModuleKey, term: string) => useFindTerms.setState({ [room]: term })

/** The room to which a page belongs, also while the pupil is in another one. */
export function useFindRoom(): ModuleKey {
  const here = useHere()
  const shown = useNavigation(({ module }) => module)
  const [room, setRoom] = useState(shown)
  if (here && room !== shown) setRoom(shown)
  return room
}

type PageFindBoxProps = {
  value: string
  onValue: (term: string) => void
  /** `null` while a search is under way. */
  hits?: number | null
  onClear: () => void
  hint?: string
}

function PageFindBox({ value, onValue, hits, onClear, hint = '搜这一页里的关键词' }: PageFindBoxProps) {
  return (
    // Wide enough for its hint, icon and button.
    <div className={styles.box} style={{ minWidth: `min(100%, ${hint.length + 5}em)` }} data-act="board-find">
      <SearchField
        size="s"
        value={value}
        placeholder={hint}
        data-act="board-find-input"
        clearAct="board-find-clear"
        clearTitle="清除搜索"
        onValue={(term) => (term ? onValue(term) : onClear())}
      />
      {value.trim() && (
        <span role="status" className={styles.hits} data-act="board-find-hits" data-hits={hits ?? -1}>
          {hits === null ? '搜索中…' : hits ? `找到 ${hits} 处` : '没找到'}
        </span>
      )}
    </div>
  )
}

type PageFind = { find: string; onFindResult: (hits: number) => void; findSlot: ReactNode }

/** The room's find term for one page or map, with its find box; `code` is what the hits are counted in. */
export function usePageFind(code: string, hint?: string): PageFind {
  const room = useFindRoom()
  const term = useFindTerms((terms) => terms[room] ?? '')
  const [found, setFound] = useState<{ code: string; term: string; hits: number }>()
  const hits = found?.code === code && found.term === term ? found.hits : null
  return {
    find: term,
    onFindResult: (count) => setFound({ code, term, hits: count }),
    findSlot: (
      <PageFindBox
        value={term}
        onValue={(term) => setFindTerm(room, term)}
        hits={hits}
        onClear={() => setFindTerm(room, '')}
        hint={hint}
      />
    ),
  }
}
