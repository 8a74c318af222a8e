/** The records of a room as this window knows them; the navigation counts those that are still open. */
import { create } from 'zustand'
import { setCount, type NavCounts } from './counts'
import { keepReading } from './keepReading'

interface RecordList<T> {
  items: readonly T[]
  /** False until the first list has come, so that nothing counts a room as empty that is still on its way. */
  loaded: boolean
  /** Why the last read failed; the items are then those of the one before. */
  problem: string
}

export function recordList<T extends { id: string; state: string }>(
  room: keyof NavCounts,
  /** What the records are called when they can't be read. */
  what: string,
  read: () => Promise<T[]>,
) {
  const useList = create<RecordList<T>>(() => ({ items: [], loaded: false, problem: '' }))
  let changes = 0

  function show(items: readonly T[]): void {
    useList.setState({ items })
    setCount(room, items.filter(({ state }) => state === 'open').length)
  }

  const { refresh } = keepReading({
    what,
    read: async () => {
      for (;;) {
        const before = changes
        const items = await read()
        // What the pupil has changed meanwhile isn't in it yet.
        if (changes === before) return items
      }
    },
    take: (items) => {
      show(Array.isArray(items) ? items : [])
      useList.setState({ loaded: true })
    },
    tell: (problem) => useList.setState({ problem }),
  })

  /** Shows what the pupil does at once, before it is stored. */
  function change(edit: (items: readonly T[]) => readonly T[]): void {
    changes++
    show(edit(useList.getState().items))
  }

  return { useList, refresh, change }
}
