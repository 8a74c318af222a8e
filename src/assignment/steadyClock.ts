/**
 * The time of day for what measures work: it goes on evenly, whichever way somebody sets the computer's clock meanwhile.
 * On Windows sleep shows in it as a leap; elsewhere it stands still then.
 */
export function steadyClock(): () => number {
  const offset = Date.now() - performance.now()
  return () => Math.round(offset + performance.now())
}
