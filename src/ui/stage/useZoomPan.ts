import { useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react'
import { distance, FITTED, isFitted, middle, wheelFactor, zoomTo, type Point, type View } from './zoom'

type Options = {
  clamp: (k: number) => number
  initial?: View
  /** Off while the stage's presses mean something else; the wheel and two fingers still zoom. */
  pans?: boolean
  /**
   * The picture lies still at 100 %: a mouse can't drag it, and zooming back puts it in its place. Larger, it goes along
   * with two fingers.
   */
  rests?: boolean
  /** The zoom for a turn of the wheel by so many pixels. */
  wheelBy?: (deltaY: number) => number
  /** How far a press travels before it moves the picture. */
  slop?: number
  /** Two fingers went down. */
  onPinch?: () => void
}

type Gesture =
  | { kind: 'pan'; id: number; from: Point; view: View; moving: boolean }
  | { kind: 'pinch'; apart: number; at: Point; view: View }

/**
 * Zooms and pans what lies centred on a stage, by wheel, mouse, pen and fingers. Coordinates count from the stage's
 * centre. The stage needs `touch-action: none`.
 */
export function useZoomPan(
  stage: RefObject<HTMLElement | null>,
  { clamp, initial = FITTED, pans = true, rests = false, wheelBy = wheelFactor, slop = 0, onPinch }: Options,
) {
  const [view, setView] = useState(initial)
  const fingers = useRef(new Map<number, Point>())
  const gesture = useRef<Gesture | null>(null)

  const zoomed = (from: View, factor: number, point: Point) => {
    const k = clamp(from.k * factor)
    return rests && k === 1 ? FITTED : zoomTo(from, k, point)
  }
  const zoomBy = (factor: number, point: Point = { x: 0, y: 0 }) =>
    setView((now) => zoomed(now, factor, point))

  const fromCentre = (event: MouseEvent): Point => {
    const box = stage.current!.getBoundingClientRect()
    return { x: event.clientX - box.left - box.width / 2, y: event.clientY - box.top - box.height / 2 }
  }
  const pan = (id: number, from: Point, slop: number) => {
    gesture.current = { kind: 'pan', id, from, view, moving: slop === 0 }
  }

  const wheel = useEffectEvent((event: WheelEvent) => {
    event.preventDefault()
    // Some mice report lines instead of pixels.
    zoomBy(
      wheelBy(event.deltaY * (event.deltaMode === WheelEvent.DOM_DELTA_LINE ? 40 : 1)),
      fromCentre(event),
    )
  })
  const down = useEffectEvent((event: PointerEvent) => {
    const point = fromCentre(event)
    if (event.pointerType === 'touch') {
      fingers.current.set(event.pointerId, point)
      const [first, second] = [...fingers.current.values()]
      if (first && second) {
        if (fingers.current.size === 2) onPinch?.()
        gesture.current = { kind: 'pinch', apart: distance(first, second), at: middle(first, second), view }
        return
      }
      if (!pans) return
    } else if ((!pans && event.button === 0) || (rests && view.k === 1)) return
    if ((event.target as Element).closest('button')) return
    pan(event.pointerId, point, slop)
    stage.current?.setPointerCapture?.(event.pointerId)
  })
  const move = useEffectEvent((event: PointerEvent) => {
    const point = fromCentre(event)
    if (fingers.current.has(event.pointerId)) fingers.current.set(event.pointerId, point)
    const now = gesture.current
    if (now?.kind === 'pinch') {
      const [first, second] = [...fingers.current.values()]
      if (!first || !second || now.apart === 0) return
      const at = middle(first, second)
      const next = zoomed(now.view, distance(first, second) / now.apart, rests ? now.at : at)
      const carried = rests && !isFitted(next)
      setView(carried ? { k: next.k, x: next.x + at.x - now.at.x, y: next.y + at.y - now.at.y } : next)
    } else if (now?.id === event.pointerId) {
      const [dx, dy] = [point.x - now.from.x, point.y - now.from.y]
      now.moving ||= Math.abs(dx) + Math.abs(dy) >= slop
      if (now.moving) setView({ ...now.view, x: now.view.x + dx, y: now.view.y + dy })
    }
  })
  const up = useEffectEvent((event: PointerEvent) => {
    fingers.current.delete(event.pointerId)
    const now = gesture.current
    if (now?.kind === 'pan' && now.id === event.pointerId) gesture.current = null
    if (now?.kind !== 'pinch' || fingers.current.size > 1) return
    gesture.current = null
    const [left] = fingers.current
    if (left && pans) pan(left[0], left[1], 0)
  })

  useEffect(() => {
    const at = stage.current
    if (!at) return
    const listeners = new AbortController()
    const { signal } = listeners
    // React's own wheel listener can't keep the page from scrolling.
    at.addEventListener('wheel', (event) => wheel(event), { passive: false, signal })
    at.addEventListener('pointerdown', (event) => down(event), { signal })
    window.addEventListener('pointermove', (event) => move(event), { signal })
    window.addEventListener('pointerup', (event) => up(event), { signal })
    window.addEventListener('pointercancel', (event) => up(event), { signal })
    return () => listeners.abort()
  }, [stage])

  return { view, setView, zoomBy }
}
