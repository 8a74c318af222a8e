import { create } from 'zustand'

const STEP_MS = 30_000

const useClock = create<{ now: number }>(() => ({ now: Date.now() }))
setInterval(() => useClock.setState({ now: Date.now() }), STEP_MS)

/** The time for what changes slowly on the screen; it moves on every half minute. */
export const useNow = (): number => useClock((state) => state.now)
