import type { RefObject } from 'react'

/** Selected text, and the place in the window where its bar belongs. */
export type SelectionTarget = { text: string; x: number; y: number }

type SelectionBarProps = {
  target: SelectionTarget | null
  onAsk?: (text: string) => void
  /** Where the text comes from, for the ask bag. */
  bag?: { subject: string; source: string; assignmentId?: string; focus?: string }
  master?: { label: string; title: string; onClick: () => void }
  remove?: { title: string; onClick: () => void }
  onClose: () => void
}

export const SelectionBar = (_props: SelectionBarProps) => null

/** What is selected inside an element; `show` takes what is selected in a frame there, which tells of it by itself. */
export const useTextSelection = (
  _container: RefObject<HTMLElement | null>,
): { target: SelectionTarget | null; show: (target: SelectionTarget | null) => void; clear: () => void } => ({
  target: null,
  show: () => {},
  clear: () => {},
})
