import type { SyntheticEvent } from 'react'

/** Keeps an event from the host around; React passes it on even out of a portal. */
export const stop = (event: SyntheticEvent) => event.stopPropagation()

/** Spread on an element whose presses must start nothing in its host, such as a drag. */
export const ownPresses = { onPointerDown: stop, onMouseDown: stop, onTouchStart: stop }
