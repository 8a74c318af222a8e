import { CircleAlert, CircleCheck, Info } from 'lucide-react'
import type { ComponentProps } from 'react'
import { cx } from './cx'
import styles from './Note.module.css'

type NoteProps = ComponentProps<'div'> & { tone?: 'neutral' | 'right' | 'wrong' }

const icons = { neutral: Info, right: CircleCheck, wrong: CircleAlert }

/** A short result line under the control that caused it; `useNote` takes it away again. */
export function Note({ tone = 'neutral', className, children, ...rest }: NoteProps) {
  const Icon = icons[tone]
  return (
    <div
      role={tone === 'wrong' ? 'alert' : 'status'}
      {...rest}
      className={cx(styles.note, styles[tone], className)}
    >
      <Icon aria-hidden />
      <span>{children}</span>
    </div>
  )
}

/** A failure, as one sentence beside the place where it happened. */
export const Problem = (props: Omit<NoteProps, 'tone'>) => <Note {...props} tone="wrong" />
