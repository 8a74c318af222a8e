import type { ComponentProps, ReactNode } from 'react'
import { cx } from './cx'
import { pickBy, Surface, SurfaceTitle, type Pickable } from './surface'
import styles from './Card.module.css'

export const List = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div role="list" {...rest} className={cx(styles.rows, className)} />
)

type ListRowProps = Omit<ComponentProps<'div'>, 'title' | 'onClick'> &
  Pickable & {
    lead?: ReactNode
    title: ReactNode
    meta?: ReactNode
    /** Badges and buttons at the end. */
    children?: ReactNode
  }

/** One line or two of a list; long texts end in an ellipsis and keep the end of the row in place. */
export const ListRow = ({ on, onPick, lead, title, meta, children, className, ...rest }: ListRowProps) => (
  <Surface value={{ on, onPick }}>
    <div
      role="listitem"
      {...rest}
      {...pickBy(onPick)}
      className={cx(styles.row, onPick && styles.pick, on && styles.on, className)}
    >
      {lead}
      <div className={styles.text}>
        <SurfaceTitle className={styles.title} title={typeof title === 'string' ? title : undefined}>
          {title}
        </SurfaceTitle>
        {meta && <div className={styles.meta}>{meta}</div>}
      </div>
      {children && <div className={styles.end}>{children}</div>}
    </div>
  </Surface>
)
