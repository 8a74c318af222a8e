import type { MouseEvent } from 'react'
import { countPresses } from './countPresses'

/** Of this window. */
export const pressesOf = countPresses()

/** Children press twice where once is enough, which would begin a thing twice or end at once what has just begun. */
export const single = (press?: () => void) => (event: Pick<MouseEvent, 'detail'>) => {
  if (pressesOf(event) < 2) press?.()
}
