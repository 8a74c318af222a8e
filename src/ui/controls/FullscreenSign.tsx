import { Maximize } from 'lucide-react'
import styles from './FullscreenSign.module.css'

/** “⛶”, drawn, because many fonts lack it and would show an empty box. */
export const FullscreenSign = () => (
  <span className={styles.sign}>
    <Maximize aria-hidden size={16} />
    <span className={styles.letter}>⛶ </span>
  </span>
)
