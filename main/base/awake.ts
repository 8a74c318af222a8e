const STEP_MS = 1000
/** Only a process that stood still misses this many steps. */
const ASLEEP_MS = 4 * STEP_MS

/**
 * Runs `late` after that much time awake. What comes due while the computer sleeps runs at once when it wakes, so the
 * time is counted in steps of a second, of which sleep is one.
 */
export function afterAwake(ms: number, late: () => void) {
  let left = ms
  let timer: NodeJS.Timeout | undefined
  const count = () => {
    const step = Math.min(left, STEP_MS)
    timer = setTimeout(() => {
      left -= step
      if (left > 0) count()
      else late()
    }, step)
  }
  count()
  return {
    /** Counts from the beginning, unless it has ended. */
    renew: () => {
      if (!timer) return
      clearTimeout(timer)
      left = ms
      count()
    },
    end: () => {
      clearTimeout(timer)
      timer = undefined
    },
  }
}

let beat: number | undefined
/** By `performance.now`: the clock may be set back afterwards, and the computer would seem to wake for ever. */
let woke = -Infinity

function look(): void {
  const now = Date.now()
  if (now - beat! > ASLEEP_MS) woke = performance.now()
  beat = now
}

/** Notices from now on when the computer has slept; answers how to end that. */
export function watchSleep(): () => void {
  beat = Date.now()
  const beats = setInterval(look, STEP_MS).unref()
  return () => {
    clearInterval(beats)
    beat = undefined
  }
}

/** Whether the computer woke after this moment of `performance.now`. */
export function wokeSince(moment: number): boolean {
  // A request's failure may be heard before the next beat.
  if (beat !== undefined) look()
  return woke > moment
}
