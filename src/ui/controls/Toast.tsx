import type { ComponentProps } from 'react'
import { createPortal } from 'react-dom'
import { cx } from './cx'
import styles from './Toast.module.css'

/** The look of a message over the lower edge of the window. Screens call `showToast`, which shows one at a time. */
export const Toast = ({ className, ...rest }: ComponentProps<'div'>) =>
  createPortal(<div role="status" {...rest} className={cx(styles.toast, className)} />, document.body)
