/** Keeps the computer from sleeping beside a child who writes, as the picture of a camera would. Answers how to end it. */
export function stayAwake(): () => void {
  let over = false
  let lock: WakeLockSentinel | undefined
  const release = () => void lock?.release()
  const take = () => {
    navigator.wakeLock?.request('screen').then(
      (taken) => {
        lock = taken
        if (over) release()
      },
      () => {},
    )
  }
  take()
  // A hidden window loses its lock.
  document.addEventListener('visibilitychange', take)
  return () => {
    over = true
    document.removeEventListener('visibilitychange', take)
    release()
  }
}
