import type { ComponentProps, ReactNode } from 'react'
import { cx } from '../controls/cx'
import { ownPresses } from './presses'
import styles from './Chrome.module.css'

/** A press on these buttons never starts a drag of the head they stand in. */
export const ChromeButtons = ({ children }: { children: ReactNode }) => (
  <div className={styles.buttons} {...ownPresses}>
    {children}
  </div>
)

type ChromeButtonProps = ComponentProps<'button'> & { label: string; close?: boolean }

export const ChromeButton = ({ label, title = label, close, children, ...rest }: ChromeButtonProps) => (
  <button
    type="button"
    {...rest}
    title={title}
    aria-label={label}
    className={cx(styles.button, close && styles.close)}
  >
    {close ? '✕' : children}
  </button>
)
