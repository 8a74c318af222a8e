import type { ComponentProps } from 'react'
import { cx } from './cx'
import { pickBy, Surface, SurfaceTitle, type Pickable } from './surface'
import styles from './Card.module.css'

type CardProps = Omit<ComponentProps<'article'>, 'onClick'> & Pickable & { lifted?: boolean }

/** A card that can be picked needs a `CardTitle` inside: that is what the keyboard and screen readers reach. */
export const Card = ({ on, onPick, lifted, className, ...rest }: CardProps) => (
  <Surface value={{ on, onPick }}>
    <article
      {...rest}
      {...pickBy(onPick)}
      className={cx(styles.card, lifted && styles.lifted, onPick && styles.pick, on && styles.on, className)}
    />
  </Surface>
)

export const CardTitle = ({ className, children, ...rest }: ComponentProps<'h3'>) => (
  <h3 {...rest} className={cx(styles.heading, className)}>
    <SurfaceTitle>{children}</SurfaceTitle>
  </h3>
)
