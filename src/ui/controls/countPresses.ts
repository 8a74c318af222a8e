/**
 * Answers how many presses in a row an event belongs to: 2 is the second half of a double click, and a key presses with
 * 0. The browser counts on only while the mouse stays within 2 pixels, and a child's hand moves further.
 *
 * Written into the pages in frames as text, so it uses nothing from outside itself.
 */
export function countPresses(): (event: Pick<MouseEvent, 'detail'>) => number {
  const SOON = 500
  const STILL = 2
  const NEAR = 12
  let last: PointerEvent | undefined
  let count = 1
  const press = (event: PointerEvent) => {
    const { timeStamp, clientX, clientY, button } = event
    const soon = !!last && timeStamp - last.timeStamp < SOON && button === last.button
    const moved = soon ? Math.hypot(clientX - last!.clientX, clientY - last!.clientY) : Infinity
    // Who holds still is counted by the browser, within the time that the system is set to.
    count = moved > STILL && moved <= NEAR ? count + 1 : 1
    last = event
  }
  window.addEventListener('pointerdown', press, true)
  return ({ detail }) => detail && Math.max(detail, count)
}
