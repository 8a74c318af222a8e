import { lazy, useState, type ComponentType } from 'react'

/** By then the window is there and has asked for its data. */
const AHEAD_MS = 800

/**
 * A room whose code comes when the window has time for it, or when the pupil is faster. Once it is there the room
 * opens at once: a screen that has to be waited for, however shortly, is held back by React for 300 ms.
 */
export function room(load: () => Promise<ComponentType>): ComponentType {
  let ready: ComponentType | undefined
  const come = async () => ({ default: (ready = await load()) })
  const Late = lazy(come)
  // A failure shows when the room is entered.
  setTimeout(() => void come().catch(() => {}), AHEAD_MS)
  return function Room() {
    const [View] = useState(() => ready ?? Late)
    return <View />
  }
}
