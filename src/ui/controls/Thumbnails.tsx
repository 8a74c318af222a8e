/*
 * Shows a row of small numbered pictures, one of which the caller marks as current by its
 * position. Clicks report a position through `onValue`, and an element returned by `rove` for a
 * key press is clicked too, so keys choose at once. When the position changes, the strip scrolls
 * to it.
 */
import { useEffect, useRef, type ComponentProps } from 'react'
import { cx } from './cx'
import { rove } from './rove'
import { dataAttributesOf, type DataAttributes } from './types'
import styles from './Thumbnails.module.css'

type Thumbnail = DataAttributes & { src: string; alt: string }

type ThumbnailsProps = Omit<ComponentProps<'div'>, 'onChange'> & {
  /** Read out as the name of the strip. */
  label: string
  /**
   * The same `src` may occur twice, because the position is part of each key.
   */
  pictures: readonly Thumbnail[]
  /** The position of the picture that is shown large. */
  value: number
  onValue: (at: number) => void
}

/** The strip under a stage, from which its picture is chosen. */
export function Thumbnails({ label, pictures, value, onValue, className, ...rest }: ThumbnailsProps) {
  const strip = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // Relies on the buttons being the strip's direct children in picture order. A position without
    // a button does nothing, and so does an environment without `scrollIntoView`, such as jsdom.
    // `nearest` leaves a picture that is already in view where it is.
    strip.current?.children[value]?.scrollIntoView?.({ block: 'nearest', inline: 'nearest' })
  }, [value])
  return (
    <div
      {...rest}
      ref={strip}
      role="group"
      aria-label={label}
      className={cx(styles.strip, className)}
      onKeyDown={(event) => rove(event)?.click()}
    >
      {pictures.map((picture, at) => (
        <button
          key={`${at} ${picture.src}`}
          {...dataAttributesOf(picture)}
          type="button"
          title={picture.alt}
          aria-label={picture.alt}
          aria-current={at === value || undefined}
          tabIndex={at === value ? 0 : -1}
          className={styles.thumb}
          onClick={() => onValue(at)}
        >
          <img src={picture.src} alt="" draggable={false} loading="lazy" />
          <span className={styles.number}>{at + 1}</span>
        </button>
      ))}
    </div>
  )
}
