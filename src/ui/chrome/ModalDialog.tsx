import { useId, useLayoutEffect, useRef, type ComponentProps, type ReactNode } from 'react'
import { cx } from '../controls/cx'
import type { DataAttributes } from '../controls/types'
import { ChromeButton, ChromeButtons } from './ChromeButtons'
import { MinimizedPill } from './MinimizedPill'
import { ModalChrome } from './ModalChrome'
import { Overlay } from './Overlay'
import type { WindowModeState } from './windowMode'
import styles from './ModalDialog.module.css'

type ModalDialogProps = Omit<ComponentProps<'div'>, 'title'> & {
  title: string
  titleAct?: string
  /** From `useModalWindowMode`; without it the dialog has only a close button. */
  window?: WindowModeState
  /** Whoever waits for what the dialog brings could be closed below its pill, so there is none. */
  awaited?: boolean
  onClose: () => void
  /** Where Escape or a click beside the dialog means something else than closing. */
  onEscape?: () => void
  onMask?: () => void
  width?: 's' | 'm' | 'l' | 'xl'
  /** Beside the title. */
  more?: ReactNode
  /** The buttons at the lower edge, the main one last. */
  foot?: ReactNode
  /** Apart from them, at the other end. */
  aside?: ReactNode
  mask?: DataAttributes
  /** For the close button of a dialog without modes. */
  closeButton?: DataAttributes & { title?: string }
  head?: ComponentProps<'header'> & DataAttributes
  /** What its pill reads while it is minimised, instead of the title. */
  pill?: { title: string; restoreAct: string }
  bodyClass?: string
  /** What it holds is on its way to the disk: a change would come too late, and be lost when the dialog closes. */
  saving?: boolean
}

/** A modal dialog with its head, its three modes and, while minimised, its pill; its content keeps its state. */
export function ModalDialog({
  title,
  titleAct,
  window: state,
  awaited = false,
  onClose,
  onEscape = onClose,
  onMask = onClose,
  width = 'm',
  more,
  foot,
  aside,
  mask,
  closeButton,
  head,
  pill,
  bodyClass,
  saving = false,
  className,
  children,
  ...rest
}: ModalDialogProps) {
  const id = useId()
  const writing = useRef<Element | null>(null)
  // Whoever was writing goes on there when it could not be saved.
  useLayoutEffect(() => {
    if (saving) writing.current = document.activeElement
    else if (document.activeElement === document.body && writing.current instanceof HTMLElement)
      writing.current.focus()
  }, [saving])
  return (
    <>
      <Overlay
        aria-labelledby={id}
        {...rest}
        level="modal"
        onEscape={onEscape}
        onMask={onMask}
        away={state?.isMin}
        mask={{ ...mask, className: state?.isFull ? styles.whole : undefined }}
        className={cx(styles.box, styles[width], className)}
      >
        <header {...head} className={cx(styles.head, head?.className)}>
          <h2 id={id} data-act={titleAct} className={styles.title} title={title}>
            {title}
          </h2>
          <div className={styles.more}>{more}</div>
          {state ? (
            <ModalChrome
              mode={state.mode}
              onMin={awaited ? undefined : state.toggleMin}
              onFull={state.toggleFull}
              onClose={onClose}
            />
          ) : (
            <ChromeButtons>
              <ChromeButton data-act="modal-close" label="关闭" close {...closeButton} onClick={onClose} />
            </ChromeButtons>
          )}
        </header>
        <div inert={saving} className={cx(styles.body, bodyClass)}>
          {children}
        </div>
        {(foot || aside) && (
          <footer className={styles.foot}>
            <div inert={saving} className={styles.aside}>
              {aside}
            </div>
            {foot}
          </footer>
        )}
      </Overlay>
      {state?.isMin && <MinimizedPill title={title} {...pill} onRestore={state.restore} onClose={onClose} />}
    </>
  )
}
