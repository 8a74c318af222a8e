import type { ReactNode } from 'react'
import { Card } from '../ui/controls/Card'
import { cx } from '../ui/controls/cx'
import styles from './Gallery.module.css'

export const Section = ({ title, children }: { title: string; children: ReactNode }) => (
  <Card lifted className={styles.section}>
    <h2>{title}</h2>
    {children}
  </Card>
)
export const Line = ({ children }: { children: ReactNode }) => <div className={styles.line}>{children}</div>
export const Columns = ({ two, children }: { two?: boolean; children: ReactNode }) => (
  <div className={cx(styles.columns, two && styles.two)}>{children}</div>
)
export const Stack = ({ tight, children }: { tight?: boolean; children: ReactNode }) => (
  <div className={cx(styles.stack, tight && styles.tight)}>{children}</div>
)
