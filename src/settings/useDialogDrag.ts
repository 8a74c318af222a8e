import { useState, type CSSProperties, type PointerEvent } from 'react'
import { followPointer } from '../ui/layers/followPointer'

type Point = { x: number; y: number }

/** Part of the head stays where the pointer can reach it. */
export const keepReachable = ({ x, y }: Point, width: number, window: { w: number; h: number }): Point => ({
  x: Math.min(Math.max(x, 12 - (width - 120)), window.w - 120),
  y: Math.min(Math.max(y, 12), window.h - 56),
})

/** Lets a dialog be moved by its head. It stands in the middle until then, and stays where it was left. */
export function useDialogDrag(enabled: boolean) {
  const [place, setPlace] = useState<Point>()
  const onPointerDown = (press: PointerEvent<HTMLElement>) => {
    const box = press.currentTarget.closest('[role="dialog"]')?.getBoundingClientRect()
    if (!enabled || !box) return
    followPointer(press, (dx, dy) =>
      setPlace(keepReachable({ x: box.x + dx, y: box.y + dy }, box.width, { w: innerWidth, h: innerHeight })),
    )
  }
  // A window that became smaller must not leave the dialog outside.
  const style: CSSProperties | undefined =
    enabled && place
      ? {
          position: 'fixed',
          left: `min(${place.x}px, 100vw - 120px)`,
          top: `min(${place.y}px, 100vh - 56px)`,
        }
      : undefined
  return { style, head: { onPointerDown, style: { cursor: enabled ? 'move' : undefined } } }
}
