/** The system keeps its time right by tiny steps, which are no setting back. */
const TOLERANCE_MS = 1000

/**
 * The time of day for what measures work: where the computer's clock is set back, it goes on instead of taking away what
 * was done. Sleep shows in it as a leap.
 */
export function steadyClock(): () => number {
  let wall = Date.now()
  let running = performance.now()
  let time = wall
  return () => {
    const passed = Date.now() - wall
    const ran = performance.now() - running
    wall += passed
    running += ran
    time += Math.round(passed < ran - TOLERANCE_MS ? ran : Math.max(0, passed))
    return time
  }
}
