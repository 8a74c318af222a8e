/** Scrolls whatever pane lies around an element. */

const MARGIN = 12
const EDGE = 4
const BOTTOM_SLACK = 24

function scrollableAncestor(element: Element): HTMLElement | null {
  for (let host = element.parentElement; host; host = host.parentElement) {
    if (host.scrollHeight <= host.clientHeight + 1) continue
    if (['auto', 'scroll'].includes(getComputedStyle(host).overflowY)) return host
  }
  return null
}

type Scrolled = { scrolled: boolean; top: number; host: HTMLElement | null }

/** Brings the spot `offset` pixels below an element's top into view. Where it can be seen already, only `force` moves it. */
export function scrollIntoHost(
  element: Element | null,
  offset: number,
  { align = 'center', force = false }: { align?: 'top' | 'center'; force?: boolean } = {},
): Scrolled {
  const host = element && scrollableAncestor(element)
  if (!element || !host) return { scrolled: false, top: 0, host: null }
  const { top, bottom } = host.getBoundingClientRect()
  const spot = element.getBoundingClientRect().top + offset
  const visible = spot >= top + EDGE && spot <= bottom - EDGE
  const wanted = spot - top + host.scrollTop - (align === 'top' ? MARGIN : host.clientHeight / 2)
  const goal = Math.max(0, Math.min(wanted, host.scrollHeight - host.clientHeight))
  if ((visible && !force) || Math.abs(host.scrollTop - goal) <= 2)
    return { scrolled: false, top: host.scrollTop, host }
  host.scrollTo({ top: goal, behavior: 'smooth' })
  return { scrolled: true, top: goal, host }
}

/** Follows growing text, but only while the pupil hasn't scrolled away from its end. */
export function stickToBottom(element: Element, slack = BOTTOM_SLACK): HTMLElement | null {
  const host = scrollableAncestor(element)
  if (!host || host.scrollHeight - host.clientHeight - host.scrollTop > slack) return null
  host.scrollTop = host.scrollHeight
  return host
}
