import type { ComponentProps } from 'react'
import styles from './StageHead.module.css'

/** The top of an overlay that fills the window; the rest of the attributes are the title's. */
export function StageHead({ title, children, ...rest }: ComponentProps<'h2'> & { title: string }) {
  return (
    <header className={styles.head}>
      <h2 {...rest} title={title}>
        {title}
      </h2>
      {children}
    </header>
  )
}
