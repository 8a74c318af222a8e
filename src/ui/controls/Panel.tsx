import type { ComponentProps } from 'react'
import { cx } from './cx'
import type { Tone } from './types'
import styles from './Panel.module.css'

/** A tinted block in running text. A leading `strong` or heading takes the tone's colour. */
export const Panel = ({ tone = 'neutral', className, ...rest }: ComponentProps<'div'> & { tone?: Tone }) => (
  <div {...rest} className={cx(styles.panel, tone !== 'neutral' && styles[tone], className)} />
)
