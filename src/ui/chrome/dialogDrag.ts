import { useState, type CSSProperties, type PointerEvent } from 'react'
import { followPointer } from '../layers/followPointer'

type Point = { x: number; y: number }

/** How far the corner of a dialog may go: to the left and up to a place, to the right and down to one before the edge. */
export type Reach = { left: (width: number) => number; top: number; right: number; bottom: number }

/** Part of the head stays where the pointer can reach it. */
const HEAD: Reach = { left: (width) => 12 - (width - 120), top: 12, right: 120, bottom: 56 }

export const keepReachable = (
  { x, y }: Point,
  width: number,
  window: { w: number; h: number },
  { left, top, right, bottom } = HEAD,
): Point => ({
  x: Math.min(Math.max(x, left(width)), window.w - right),
  y: Math.min(Math.max(y, top), window.h - bottom),
})

/** Lets a dialog be moved by its head. It stands in the middle until then, and stays where it was left. */
export function useDialogDrag(enabled: boolean, reach = HEAD) {
  const [place, setPlace] = useState<Point>()
  const onPointerDown = (press: PointerEvent<HTMLElement>) => {
    const box = press.currentTarget.closest('[role="dialog"]')?.getBoundingClientRect()
    if (!enabled || !box) return
    const page = () => ({ w: innerWidth, h: innerHeight })
    followPointer(press, (dx, dy) =>
      setPlace(keepReachable({ x: box.x + dx, y: box.y + dy }, box.width, page(), reach)),
    )
  }
  // A window that became smaller must not leave the dialog outside.
  const style: CSSProperties | undefined =
    enabled && place
      ? {
          position: 'fixed',
          left: `min(${place.x}px, 100vw - ${reach.right}px)`,
          top: `min(${place.y}px, 100vh - ${reach.bottom}px)`,
        }
      : undefined
  const headStyle: CSSProperties | undefined = enabled ? { cursor: 'move', touchAction: 'none' } : undefined
  return { style, head: { onPointerDown, style: headStyle } }
}
