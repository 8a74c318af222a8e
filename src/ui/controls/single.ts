import type { MouseEvent } from 'react'

const SOON = 500
const STILL = 2
const NEAR = 12
/** Two taps of a finger lie up to a centimetre apart. */
const NEAR_BY_TOUCH = 40
let last: PointerEvent | undefined
let count = 1

window.addEventListener(
  'pointerdown',
  (event) => {
    const { timeStamp, clientX, clientY, button, pointerType } = event
    const soon = !!last && timeStamp - last.timeStamp < SOON && button === last.button
    const moved = soon ? Math.hypot(clientX - last!.clientX, clientY - last!.clientY) : Infinity
    const near = pointerType === 'touch' ? NEAR_BY_TOUCH : NEAR
    // Who holds still is counted by the browser, within the time that the system is set to.
    count = moved > STILL && moved <= near ? count + 1 : 1
    last = event
  },
  true,
)

/**
 * How many presses in a row an event belongs to: 2 is the second half of a double click, and a key presses with 0. The
 * browser counts on only while the mouse stays within 2 pixels, and a child's hand moves further.
 */
export const pressesOf = ({ detail }: Pick<MouseEvent, 'detail'>): number => detail && Math.max(detail, count)

/** Children press twice where once is enough, which would begin a thing twice or end at once what has just begun. */
export const single = (press?: () => void) => (event: Pick<MouseEvent, 'detail'>) => {
  if (pressesOf(event) < 2) press?.()
}
