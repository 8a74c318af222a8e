import type { ComponentProps } from 'react'
import styles from './tables.module.css'

/** The name in a cell that leads to what it names. */
export const CellLink = (props: ComponentProps<'button'>) => (
  <button type="button" {...props} className={styles.link} />
)
