import { useCallback, useState } from 'react'
import type { FavoriteItem } from '../../common/records/study'
import { bridge } from '../bridge'
import { inOrder } from '../window/inOrder'

/** The maps that the pupil kept, read when `load` is called and after every change. */
export function useFavorites() {
  const [list, setList] = useState<readonly FavoriteItem[]>()
  const [failed, setFailed] = useState(false)
  const [turn] = useState(inOrder)
  const load = useCallback(async () => {
    const isNews = turn()
    try {
      const favorites = await bridge.listFavorites()
      if (!isNews()) return
      setList(favorites)
      setFailed(false)
    } catch (error) {
      if (isNews()) setFailed(true)
      console.warn('[kb] 收藏读取失败，保留已有的列表：', error)
    }
  }, [turn])
  return {
    /** Undefined until they were read. */
    list,
    /** The last reading failed. */
    failed,
    load,
    rename: async (id: string, name: string) => {
      await bridge.renameFavorite(id, name)
      await load()
    },
    remove: async (id: string) => {
      await bridge.removeFavorite(id)
      await load()
    },
  }
}
