import { useEffect, type RefObject } from 'react'

/** Keeps what is chosen in a scrolling row in view, also when the open drawer leaves less room. */
export function useKeepChosenInView(
  row: RefObject<HTMLElement | null>,
  selector: string,
  chosen: unknown,
): void {
  useEffect(() => {
    const box = row.current
    if (!box || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() =>
      box.querySelector(selector)?.scrollIntoView({ block: 'nearest', inline: 'nearest' }),
    )
    observer.observe(box)
    return () => observer.disconnect()
  }, [row, selector, chosen])
}
