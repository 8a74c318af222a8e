import type { ReactNode } from 'react'
import styles from './Choices.module.css'

/** A label that keeps its width when its button turns bold. */
export const Word = ({ children }: { children: ReactNode }) => (
  <span className={styles.word} data-word={typeof children === 'string' ? children : undefined}>
    {children}
  </span>
)
