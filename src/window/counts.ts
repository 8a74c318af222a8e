import { create } from 'zustand'

export type NavCounts = { wrong: number; askbag: number; files: number }

/** What still waits in the rooms of the navigation; each room tells its own number. */
export const useCounts = create<NavCounts>(() => ({ wrong: 0, askbag: 0, files: 0 }))

export const setCount = (room: keyof NavCounts, count: number): void => useCounts.setState({ [room]: count })
