import type { ComponentProps, KeyboardEvent, MouseEvent, ReactNode } from 'react'
import { cx } from './cx'
import styles from './Card.module.css'

type Pickable = {
  on?: boolean
  /** Called by a click, Enter or Space on the surface itself; controls inside keep their own presses. */
  onPick?: () => void
}

const inner = 'button, a, input, select, textarea, label'

function pickProps({ on, onPick }: Pickable) {
  if (!onPick) return { 'aria-current': on || undefined }
  return {
    'aria-current': on || undefined,
    tabIndex: 0,
    onClick: (event: MouseEvent) => {
      const control = (event.target as Element).closest(inner)
      if (!control || !event.currentTarget.contains(control)) onPick()
    },
    onKeyDown: (event: KeyboardEvent) => {
      if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      onPick()
    },
  }
}

type CardProps = ComponentProps<'article'> & Pickable & { lifted?: boolean }

export const Card = ({ on, onPick, lifted, className, ...rest }: CardProps) => (
  <article
    {...pickProps({ on, onPick })}
    {...rest}
    className={cx(styles.card, lifted && styles.lifted, onPick && styles.pick, on && styles.on, className)}
  />
)

type ListRowProps = Omit<ComponentProps<'div'>, 'title'> &
  Pickable & {
    lead?: ReactNode
    title: ReactNode
    meta?: ReactNode
    /** Badges and buttons at the end. */
    children?: ReactNode
  }

/** One line or two of a list; long texts end in an ellipsis and keep the end of the row in place. */
export const ListRow = ({ on, onPick, lead, title, meta, children, className, ...rest }: ListRowProps) => (
  <div
    role="listitem"
    {...pickProps({ on, onPick })}
    {...rest}
    className={cx(styles.row, onPick && styles.pick, on && styles.on, className)}
  >
    {lead}
    <div className={styles.text}>
      <div className={styles.title} title={typeof title === 'string' ? title : undefined}>
        {title}
      </div>
      {meta && <div className={styles.meta}>{meta}</div>}
    </div>
    {children && <div className={styles.end}>{children}</div>}
  </div>
)

export const List = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div role="list" {...rest} className={cx(styles.rows, className)} />
)
