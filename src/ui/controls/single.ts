import type { MouseEvent } from 'react'

/** Children press twice where once is enough, which would begin a thing twice or end at once what has just begun. */
export const single = (press?: () => void) => (event: MouseEvent) => {
  if (event.detail < 2) press?.()
}
