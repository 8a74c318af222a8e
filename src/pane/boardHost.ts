/** What the panes of a board may ask of the board around them. */
import type { TabKey } from '../../common/names'
import { createContext, useContext, useState } from 'react'
import type { FrameSelection } from '../rich/page/frame/messages'

export type { TabKey }

/** A question that is asked as soon as the board is there, or only written into the field. */
export type AskSeed = { tab: TabKey; text: string; focus: string; unsent?: boolean }

export interface BoardHost {
  /** The prefix of the `data-act` names that both boards of the window would otherwise share. */
  act: 'bv' | 'bp'
  /** Going on is what the pupil does next, so that no button of the pane may be as strong as the board's own. */
  leadsOn: boolean
  /** Leads the pupil to another tab of the same board. */
  go: (tab: TabKey) => void
  openAsk: () => void
  /** Puts a question about a text into the drawer, still to be sent. */
  askPoint: (text: string) => void
  askNow: (text: string, focus: string) => void
  /** Hands a picture, as a data URL, to the drawer. */
  askPicture: (dataUrl: string) => void
  /** What is selected inside a page card; the board shows the bar for it. */
  onSelText: (selection: FrameSelection | null) => void
  /** What was chosen inside the panes, by name. */
  kept: Map<string, unknown>
}

const nothing = () => {}

export const BoardHostContext = createContext<BoardHost>({
  act: 'bp',
  leadsOn: false,
  go: nothing,
  openAsk: nothing,
  askPoint: nothing,
  askNow: nothing,
  askPicture: nothing,
  onSelText: nothing,
  kept: new Map(),
})

export const useBoardHost = (): BoardHost => useContext(BoardHostContext)

/** State of a pane that is still there when the pupil comes back from another tab. */
export function useKept<T>(name: string, first: () => T): [T, (value: T) => void] {
  const { kept } = useBoardHost()
  const [value, setValue] = useState(() => (kept.has(name) ? (kept.get(name) as T) : first()))
  const keep = (next: T) => {
    kept.set(name, next)
    setValue(next)
  }
  return [value, keep]
}
