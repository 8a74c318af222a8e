import { useCallback, useEffect, useEffectEvent, useRef, useState, type RefObject } from 'react'
import type { FocusTarget } from '../focusTarget'
import type { MindNode } from '../outline'
import { MindMapDrawing, type FocusRecord } from './drawing'
import type { MindMapLayout } from './layout'

const SETTLE_AFTER = 140

/** Keeps a drawing of the nodes on the stage that gets `stage` as its ref. */
export function useMindMap(root: MindNode | undefined, layout: MindMapLayout, fill: boolean) {
  const [drawing, setDrawing] = useState<MindMapDrawing>()
  const [failure, setFailure] = useState<{ root: MindNode; message: string }>()
  const stage = useCallback(
    (element: HTMLDivElement | null) => {
      if (!element || !root) return
      let made: MindMapDrawing
      try {
        made = new MindMapDrawing(element, root, layout, fill)
      } catch (error) {
        setFailure({ root, message: error instanceof Error ? error.message : String(error) })
        return
      }
      setDrawing(made)
      let timer: ReturnType<typeof setTimeout> | undefined
      const settleSoon = () => {
        clearTimeout(timer)
        timer = setTimeout(() => made.settle(), SETTLE_AFTER)
      }
      let { offsetWidth: width, offsetHeight: height } = element
      const resized = new ResizeObserver(() => {
        // Out of sight it keeps what the pupil has moved and enlarged.
        if (!element.offsetWidth) return
        if (element.offsetWidth === width && element.offsetHeight === height) return
        width = element.offsetWidth
        height = element.offsetHeight
        settleSoon()
      })
      resized.observe(element)
      return () => {
        resized.disconnect()
        clearTimeout(timer)
        made.destroy()
        setDrawing(undefined)
      }
    },
    [root, layout, fill],
  )
  return { stage, drawing, problem: failure?.root === root ? failure?.message : undefined }
}

export function useFind(
  drawing: MindMapDrawing | undefined,
  term: string,
  onFindResult: ((count: number) => void) | undefined,
): void {
  const report = useEffectEvent((count: number) => onFindResult?.(count))
  useEffect(() => {
    if (drawing?.gone) return
    report(drawing?.find(term) ?? 0)
  }, [drawing, term])
}

/** Follows a lecture, and notes where it is on the card that gets the answered ref. */
export function useFocus(
  drawing: MindMapDrawing | undefined,
  target: FocusTarget | null | undefined,
): RefObject<HTMLElement | null> {
  const card = useRef<HTMLElement>(null)
  // Outlives the drawing, so that a map that is drawn anew stays where the lecture was.
  const last = useRef<FocusRecord>(undefined)
  const { heading = '', sentence = '', node = '' } = target ?? {}
  useEffect(() => {
    if (!drawing || drawing.gone || !card.current) return
    const { record, topic, depth, scale, off } = drawing.focus({ heading, sentence, node }, last.current)
    last.current = record
    const { dataset } = card.current
    dataset.focus = topic
    dataset.focusDepth = depth < 0 ? '' : String(depth)
    dataset.focusOff = off < 0 ? '' : String(off)
    if (scale !== undefined) dataset.focusScale = scale ? String(scale) : ''
  }, [drawing, heading, sentence, node])
  return card
}
