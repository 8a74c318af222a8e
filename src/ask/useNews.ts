import { useEffect, useEffectEvent } from 'react'

const taken = new WeakSet<object>()

/** Takes each object that a host hands in once, also when the component was closed in between. */
export function useNews<T extends object>(handed: T | undefined, take: (handed: T) => void): void {
  const takeNow = useEffectEvent(take)
  useEffect(() => {
    if (!handed || taken.has(handed)) return
    taken.add(handed)
    takeNow(handed)
  }, [handed])
}
