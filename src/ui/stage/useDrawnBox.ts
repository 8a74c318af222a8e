import { useState, type PointerEvent, type RefObject } from 'react'
import type { Rect } from '../chrome/windowMode'
import type { Size } from '../floating/panelRect'
import { followPointer } from '../layers/followPointer'
import { hitTestRect, moveRect, rectFromPoints, resizeRect } from './dragBox'

type Options = {
  /** The smallest box that stays when it is let go, in pixels of the stage. */
  least: (stage: Size) => Size
  /** How near to a corner a press takes hold of it, in pixels. */
  reach?: (stage: Size) => Size
  /** Corners stop at the opposite ones instead of turning the box over. */
  upright?: boolean
  /** A box large enough was let go. */
  onDrawn?: (box: Rect) => void
}

const scaled = ({ x, y, w, h }: Rect, by: Size): Rect => ({
  x: x * by.w,
  y: y * by.h,
  w: w * by.w,
  h: h * by.h,
})

const near = () => ({ w: 16, h: 16 })

/** A box that is drawn on a stage, moved and resized. It is kept in parts of the stage, whose size may change. */
export function useDrawnBox(
  stage: RefObject<HTMLElement | null>,
  { least, reach = near, upright, onDrawn }: Options,
) {
  const [box, setBox] = useState<Rect | null>(null)

  /** For the press that begins a drag. */
  const draw = (press: PointerEvent<Element>) => {
    const area = stage.current?.getBoundingClientRect()
    if (press.button !== 0 || !press.isPrimary || !area?.width || !area.height) return
    if ((press.target as Element).closest('button')) return
    const size = { w: area.width, h: area.height }
    const inside = (event: { clientX: number; clientY: number }) => ({
      x: Math.min(Math.max(event.clientX - area.left, 0), size.w),
      y: Math.min(Math.max(event.clientY - area.top, 0), size.h),
    })
    const from = inside(press)
    const before = box && scaled(box, size)
    const { w: across, h: down } = reach(size)
    // The test knows one distance, so the stage is stretched until both are the same.
    const wide = { w: 1, h: across / down }
    const hit = before ? hitTestRect(scaled(before, wide), from.x, from.y * wide.h, across) : 'outside'

    const dragged = (at: { x: number; y: number }): Rect => {
      if (!before || hit === 'outside') return rectFromPoints(from.x, from.y, at.x, at.y)
      if (hit === 'inside') return moveRect(before, at.x - from.x, at.y - from.y, size.w, size.h)
      if (upright) {
        at.x = hit.endsWith('l') ? Math.min(at.x, before.x + before.w) : Math.max(at.x, before.x)
        at.y = hit.startsWith('t') ? Math.min(at.y, before.y + before.h) : Math.max(at.y, before.y)
      }
      return resizeRect(before, hit, at.x, at.y, size.w, size.h)
    }
    let latest = box
    const parts = (rect: Rect) => scaled(rect, { w: 1 / size.w, h: 1 / size.h })

    if (hit === 'outside') setBox((latest = parts({ ...from, w: 0, h: 0 })))
    followPointer(
      press,
      (_dx, _dy, event) => {
        const next = (latest = parts(dragged(inside(event))))
        // Two fingers may have taken the box away in the meantime.
        setBox((now) => now && next)
      },
      () => {
        const { w, h } = least(size)
        const drawn = latest && latest.w * size.w >= w && latest.h * size.h >= h ? latest : null
        setBox((now) => now && drawn)
        if (drawn) onDrawn?.(drawn)
      },
    )
  }
  return { box, setBox, draw }
}
