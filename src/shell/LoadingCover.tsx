import { useEffect } from 'react'
import styles from './LoadingCover.module.css'

/**
 * Lies over the page until the code of a window has come: nothing else covers the button yet, and the second half of a
 * double click would open the window twice.
 */
export function LoadingCover() {
  useEffect(() => {
    const hold = (event: KeyboardEvent) => {
      if (event.key === 'Enter' || event.key === ' ') event.preventDefault()
    }
    window.addEventListener('keydown', hold, true)
    return () => window.removeEventListener('keydown', hold, true)
  }, [])
  return <div className={styles.cover} />
}
