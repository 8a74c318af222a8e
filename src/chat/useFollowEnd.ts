/** Keeps a conversation at its newest line, unless the pupil reads further up. */
import { useEffectEvent, useLayoutEffect, useRef, useState } from 'react'
import type { ChatMessage } from '../conversation/messages'

const AWAY = 48

/** The farthest that an element can be scrolled. */
const endOf = ({ scrollHeight, clientHeight }: HTMLElement) => scrollHeight - clientHeight

/**
 * A new question leads to the end, and so does scrolling down to within `slack` pixels of it; any step upwards leaves
 * it. `more` is what changes the list beside its messages.
 */
export function useFollowEnd(
  messages: readonly Pick<ChatMessage, 'id' | 'role'>[],
  { slack = AWAY, more }: { slack?: number; more?: unknown } = {},
) {
  const list = useRef<HTMLDivElement>(null)
  const sticks = useRef(true)
  /** Where the list was when it was last looked at. */
  const place = useRef(0)
  const [away, setAway] = useState(false)

  const stick = (does: boolean) => {
    sticks.current = does
    // At its end the list is moved here alone, so that every other move upwards is the pupil's.
    if (list.current) list.current.style.overflowAnchor = does ? 'none' : ''
  }
  const look = () => {
    if (!list.current) return
    const end = endOf(list.current)
    const now = list.current.scrollTop
    // A list that became shorter moves up by itself, as far as it must.
    if (now <= Math.min(place.current, end) - 1) stick(false)
    else if (now > place.current && end - now < slack) stick(true)
    place.current = now
    setAway(!sticks.current && end - now >= AWAY)
  }
  const toEnd = () => {
    stick(true)
    if (!list.current) return
    list.current.scrollTop = list.current.scrollHeight
    place.current = list.current.scrollTop
    setAway(false)
  }
  const follow = useEffectEvent(() => {
    // The pupil may have scrolled just now, and nobody was told yet.
    look()
    if (sticks.current) toEnd()
  })

  const asked = messages.findLast(({ role }) => role === 'user')?.id
  // Wherever the list was before: it may have been hidden, which takes it back to its beginning.
  const leadToEnd = useEffectEvent(toEnd)
  useLayoutEffect(() => {
    if (asked) leadToEnd()
  }, [asked])
  useLayoutEffect(() => follow(), [messages, more])
  // Cards and pictures take their room later than the text that brought them.
  useLayoutEffect(() => {
    const box = list.current
    if (!box || typeof ResizeObserver === 'undefined') return
    const observer = new ResizeObserver(() => follow())
    observer.observe(box)
    if (box.firstElementChild) observer.observe(box.firstElementChild)
    return () => observer.disconnect()
  }, [])
  return {
    /** For the scrolling element; its only child holds the messages. */
    list,
    away,
    toEnd,
    onScroll: look,
  }
}
