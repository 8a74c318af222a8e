/** A room that isn't shown stays as it is: its effects neither end nor run again when the pupil looks into another. */
import { createContext, useContext, useEffectEvent, useLayoutEffect } from 'react'

export const HereContext = createContext(true)

/** Whether the room around is the one that is shown. */
export const useHere = (): boolean => useContext(HereContext)

/** Ends what must not go on, or come back by itself, once the pupil has turned to another room. */
export function useOnLeaving(end: () => void): void {
  const here = useHere()
  const run = useEffectEvent(end)
  useLayoutEffect(() => {
    if (!here) run()
  }, [here])
}
