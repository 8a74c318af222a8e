import type { ComponentProps, CSSProperties } from 'react'
import type { Rect } from '../chrome/windowMode'
import { cx } from '../controls/cx'
import styles from './DrawnBox.module.css'

type DrawnBoxProps = Omit<ComponentProps<'div'>, 'children'> & {
  /** In parts of the stage. */
  box: Rect
  /** Darkens what lies outside. */
  cuts?: boolean
  /** Shows that what lies inside will be white. */
  blanks?: boolean
}

const CORNERS = ['tl', 'tr', 'bl', 'br'] as const

/** Shows the box that `useDrawnBox` keeps. */
export const DrawnBox = ({ box, cuts = false, blanks = false, className, ...rest }: DrawnBoxProps) => (
  <div
    {...rest}
    className={cx(styles.box, cuts && styles.cuts, blanks && styles.blanks, className)}
    style={
      {
        left: `${box.x * 100}%`,
        top: `${box.y * 100}%`,
        width: `${box.w * 100}%`,
        height: `${box.h * 100}%`,
      } as CSSProperties
    }
  >
    {CORNERS.map((corner) => (
      <i key={corner} className={cx(styles.corner, styles[corner])} />
    ))}
  </div>
)
