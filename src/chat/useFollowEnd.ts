/** Keeps a conversation at its newest line, unless the pupil reads further up. */
import { useLayoutEffect, useRef, useState } from 'react'

const distanceToEnd = ({ scrollHeight, scrollTop, clientHeight }: HTMLElement) =>
  scrollHeight - scrollTop - clientHeight

const sizeOf = ({ scrollHeight, clientHeight, clientWidth }: HTMLElement) =>
  `${scrollHeight} ${clientHeight} ${clientWidth}`

/**
 * `asked` is the id of the pupil's message when that is the last one: a new question leads back to the end. `changes`
 * is whatever changes with the conversation. Within `slack` pixels of the end the list sticks to it.
 */
export function useFollowEnd(changes: unknown, asked: string | undefined, slack = 48) {
  const list = useRef<HTMLDivElement>(null)
  const sticks = useRef(true)
  const size = useRef('')
  const [away, setAway] = useState(false)
  const toEnd = () => {
    sticks.current = true
    if (!list.current) return
    size.current = sizeOf(list.current)
    list.current.scrollTop = list.current.scrollHeight
  }
  useLayoutEffect(() => {
    if (asked) sticks.current = true
    if (sticks.current) toEnd()
  }, [changes, asked])
  // Cards and pictures take their room later than the text that brought them.
  useLayoutEffect(() => {
    const box = list.current
    if (!box || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() => {
      if (sticks.current) toEnd()
    })
    observer.observe(box)
    if (box.firstElementChild) observer.observe(box.firstElementChild)
    return () => observer.disconnect()
  }, [])
  return {
    /** For the scrolling element; its only child holds the messages. */
    list,
    away,
    toEnd,
    onScroll: () => {
      if (!list.current) return
      // A window that changes its size scrolls by itself; the pupil hasn't left the end.
      if (sticks.current && sizeOf(list.current) !== size.current) return toEnd()
      const distance = distanceToEnd(list.current)
      sticks.current = distance < slack
      setAway(distance >= 48)
    },
  }
}
