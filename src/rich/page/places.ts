/** Every page runs in a process of its own, so only some of those that stand in replies run at the same time. */
import { useEffect, useRef, useState, type RefObject } from 'react'

const MOST = 12
/** Who only scrolls past starts nothing. */
const STAY_MS = 150
const NEAR = '300px'

export interface Place {
  /** It is in view or will be soon. */
  near: boolean
  /** The pupil did something in it. */
  used: boolean
  /** Somebody else runs in its place. */
  end: () => void
}

/** Those who run; whoever came last is last. */
let running: Place[] = []

export const leavePlace = (place: Place): void => void (running = running.filter((one) => one !== place))

/** A place that the pupil asked for is always given, whatever is in the others. */
export function takePlace(place: Place, asked = false): boolean {
  if (running.includes(place)) return true
  if (running.length >= MOST) {
    const idle = running.filter(({ near }) => !near)
    const gone = idle.find(({ used }) => !used) ?? (asked ? (idle[0] ?? running[0]) : undefined)
    if (!gone) return false
    leavePlace(gone)
    gone.end()
  }
  running = [...running, place]
  return true
}

/**
 * Tells whether the page in a card runs: `wait` until it comes near the view, and `full` when too many others do.
 * With `always` it runs at once, and counts with nobody.
 */
export function usePlace(card: RefObject<Element | null>, always: boolean) {
  const [state, setState] = useState<'wait' | 'run' | 'full'>(always ? 'run' : 'wait')
  const place = useRef<Place>({ near: false, used: false, end: () => {} })
  useEffect(() => {
    const own = place.current
    if (always || !card.current) return
    own.end = () => {
      own.used = false
      setState(own.near ? 'full' : 'wait')
    }
    let timer: ReturnType<typeof setTimeout> | undefined
    const observer = new IntersectionObserver(
      (entries) => {
        own.near = entries.at(-1)!.isIntersecting
        clearTimeout(timer)
        if (own.near) timer = setTimeout(() => setState(takePlace(own) ? 'run' : 'full'), STAY_MS)
      },
      // Not known to the types yet; a margin around the window does nothing in a list that scrolls.
      { scrollMargin: NEAR } as IntersectionObserverInit,
    )
    observer.observe(card.current)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
      leavePlace(own)
    }
  }, [card, always])
  return {
    state,
    use: () => {
      place.current.used = true
    },
    open: () => setState(takePlace(place.current, true) ? 'run' : 'full'),
  }
}
