/** The button that starts reading aloud, published so that an enlarged view of the same text has it too. */
import { createElement } from 'react'
import { setViewerTools } from '../viewer/viewerTools'
import type { ReadAloudPane } from '../assignment/readAloud'
import { ReadAloudButton } from './ReadAloudButton'

export interface ReadAloudSlot {
  tab: ReadAloudPane
  starOn: boolean
  onStart: (pane: ReadAloudPane) => void
  hostAct: string
}

export const setReadAloudSlot = (slot: ReadAloudSlot | null): void =>
  setViewerTools(slot && createElement(ReadAloudButton, { slot, inViewer: true }))
