import { useEffect, useRef } from 'react'

/** Keeps the newest line of a talk in sight, also when a note below takes some of its room. */
export function useEndInSight() {
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const box = list.current
    if (!box || typeof ResizeObserver === 'undefined') return
    const toEnd = () => (box.scrollTop = box.scrollHeight)
    const resized = new ResizeObserver(toEnd)
    const written = new MutationObserver(toEnd)
    resized.observe(box)
    written.observe(box, { childList: true, subtree: true, characterData: true })
    return () => {
      resized.disconnect()
      written.disconnect()
    }
  }, [])
  return list
}
