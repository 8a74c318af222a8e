import type { ReactNode } from 'react'
import { FloatingPanel } from './FloatingPanel'
import { firstWindowRect } from './panelRect'

type FloatingWindowProps = {
  title: string
  /** Its place in the list of its host. */
  index?: number
  startFull?: boolean
  calls?: number
  onClose: () => void
  children: ReactNode
}

const limits = { keep: { w: 120, h: 48 }, min: { w: 360, h: 300 } }

/** The window in which something is looked at in large. */
export const FloatingWindow = ({ index = 0, ...rest }: FloatingWindowProps) => (
  <FloatingPanel
    data-act="cf-window"
    prefix="cf"
    place={(page) => firstWindowRect(index, page)}
    limits={limits}
    {...rest}
  />
)
