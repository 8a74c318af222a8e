import type { ReactNode } from 'react'
import type { TabKey } from '../pane/boardHost'
import { TAB_QUESTIONS } from './course'
import styles from './Board.module.css'

/** What the tab is for, and its tools. */
export const PaneHead = ({ tab, children }: { tab: TabKey; children?: ReactNode }) => (
  <div data-act="board-tools" className={styles.tools}>
    <h3 className={styles.question}>{TAB_QUESTIONS[tab]}</h3>
    {children}
  </div>
)
