import type { ComponentProps, ReactNode } from 'react'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { FullscreenSign } from '../ui/controls/FullscreenSign'
import styles from './CardHead.module.css'

/** The class of a card that lies below its head; `fill` takes the whole of its place. */
export const cardClass = (fill: boolean) => cx(styles.card, fill && styles.fill)

type CardHeadProps = {
  findSlot?: ReactNode
  toolsLead?: ReactNode
  toolsLeft?: boolean
  children: ReactNode
}

/** The row above a page or map: what finds in it, and what else can be done with it. */
export const CardHead = ({ findSlot, toolsLead, toolsLeft, children }: CardHeadProps) => (
  <header className={styles.head}>
    {findSlot}
    <div className={styles.tools} data-tools-left={toolsLeft ? '1' : undefined}>
      {toolsLead}
      {children}
    </div>
  </header>
)

export const FullscreenButton = (props: Omit<ComponentProps<typeof Button>, 'children'>) => (
  <Button {...props} size="s" icon={<FullscreenSign />} title="放大到整个窗口查看">
    全屏
  </Button>
)

export const LeaveButton = ({ onClick }: { onClick: () => void }) => (
  <Button size="s" data-act="rich-card-exit" title="退出全屏（Esc）" onClick={onClick}>
    ✕ 退出全屏
  </Button>
)
