/*
 * Draws a titled panel with a close button around its children. Whether it is shown is up to the
 * caller: a press on the button only calls `onClose`, and `bodyRef` reaches the element that wraps
 * the children.
 */
import type { ReactNode, Ref } from 'react'
import { Panel } from '../ui/controls/Panel'
import { IconButton } from '../ui/controls/Button'

type DockPanelProps = {
  title?: string
  /** The prefix of its `data-act` names. */
  act?: string
  dockPct?: number
  compact?: boolean
  fixedSize?: { width: number; height: number }
  topLayer?: boolean
  onClose: () => void
  bodyRef?: Ref<HTMLDivElement>
  children: ReactNode
}

export const DockPanel = ({
  title = '本页答疑',
  act = 'askf',
  onClose,
  bodyRef,
  children,
}: DockPanelProps) => (
  <Panel data-act={act}>
    <strong>{title}</strong>
    <IconButton label="关闭" onClick={onClose}>
      ✕
    </IconButton>
    <div ref={bodyRef}>{children}</div>
  </Panel>
)
