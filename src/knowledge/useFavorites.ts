import { bridge } from '../bridge'
import { useCollected } from '../window/favorites'
import { useReading } from '../window/keepReading'

/** The maps that the pupil kept, read whenever they come to be `shown` and after every change. */
export function useFavorites(shown: boolean) {
  const collected = useCollected(({ count }) => count)
  const { value, problem, refresh } = useReading('收藏', () => bridge.listFavorites(), {
    shown,
    about: String(collected),
  })
  return {
    /** Undefined until they were read. */
    list: value,
    problem,
    rename: async (id: string, name: string) => {
      await bridge.renameFavorite(id, name)
      await refresh()
    },
    remove: async (id: string) => {
      await bridge.removeFavorite(id)
      await refresh()
    },
  }
}
