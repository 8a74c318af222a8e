/** The maps that the pupil keeps. He may collect one anywhere, and a list of them may lie beside it. */
import { create } from 'zustand'
import type { FavoriteItem } from '../../common/records/study'
import { bridge } from '../bridge'

/** Counts what was collected, for whoever shows the list. */
export const useCollected = create<{ count: number }>(() => ({ count: 0 }))

export async function collectMap(code: string, name?: string): Promise<FavoriteItem | null> {
  const kept = await bridge.addFavorite(code, name)
  useCollected.setState(({ count }) => ({ count: count + 1 }))
  return kept
}
