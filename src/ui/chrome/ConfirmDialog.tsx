/*
 * Asks a question in an `Overlay` of level `confirm` and answers through `onOk` or `onCancel`. It
 * never closes itself: the host has to remove it after either call. Ticks live in local state and
 * leave only with `onOk`.
 */
import { useState } from 'react'
import { Button } from '../controls/Button'
import { Checkbox } from '../controls/Checkbox'
import { Overlay } from './Overlay'
import styles from './ConfirmDialog.module.css'

/** One of the choices of which a confirm dialog wants at least one. */
type ConfirmCheck = { key: string; label: string }

type ConfirmDialogProps = {
  title: string
  text: string
  okText?: string
  /** Null where there is nothing to decide. */
  cancelText?: string | null
  /** Gets the keys of the ticked checks in the order of the list. */
  onOk: (keys: string[]) => void
  /**
   * Escape and a click beside the box end here too, even when `cancelText` is null and no cancel
   * button is shown.
   */
  onCancel: () => void
  /**
   * Moves the first-focus mark from the OK button to the cancel button. Without danger but with
   * checks, neither button has it.
   */
  danger?: boolean
  /**
   * Leave it out where there is nothing to choose: an empty list would keep the OK button
   * disabled.
   */
  checks?: readonly ConfirmCheck[]
  checksTitle?: string
}

/** The one yes/no dialog of the page. */
export function ConfirmDialog(props: ConfirmDialogProps) {
  const {
    title,
    text,
    okText = '确定',
    cancelText = '取消',
    onOk,
    onCancel,
    danger = false,
    checksTitle,
  } = props
  // Keeps the list of the first render, so a host that passes another one later doesn't change the
  // choices under the pupil's ticks.
  const [checks] = useState(props.checks)
  const [ticked, setTicked] = useState<string[]>([])
  // Filters the list instead of returning `ticked`, which is in the order of ticking: with `map`
  // before `preview` in the list, ticking `preview` and then `map` still gives `map`, `preview`.
  // Without checks it is empty.
  const keys = checks?.map(({ key }) => key).filter((key) => ticked.includes(key)) ?? []

  return (
    <Overlay
      level="confirm"
      onEscape={onCancel}
      onMask={onCancel}
      mask={{ 'data-act': 'confirm-mask' }}
      data-act="confirm-box"
      aria-label={title}
      className={styles.box}
      // A key still held down from before must not answer the question.
      onKeyDown={(event) => {
        // Stops the browser from turning the repeated keydown into a click on the focused button;
        // a fresh press of Enter still works.
        if (event.repeat && event.key === 'Enter') event.preventDefault()
      }}
    >
      <h2 data-act="confirm-title" className={styles.title}>
        {title}
      </h2>
      <p data-act="confirm-text" className={styles.text}>
        {text}
      </p>
      {checks && (
        <div data-act="confirm-checks" className={styles.checks}>
          {checksTitle && <div className={styles.lead}>{checksTitle}</div>}
          {checks.map(({ key, label }) => (
            <Checkbox
              key={key}
              row={{ 'data-act': 'confirm-check', 'data-check': key }}
              data-act={`confirm-check-${key}`}
              label={label}
              checked={ticked.includes(key)}
              onValue={(checked) =>
                setTicked(checked ? [...ticked, key] : ticked.filter((one) => one !== key))
              }
            />
          ))}
        </div>
      )}
      <div className={styles.buttons}>
        {cancelText !== null && (
          <Button data-act="confirm-cancel" data-first-focus={danger || undefined} onClick={onCancel}>
            {cancelText}
          </Button>
        )}
        <Button
          data-act="confirm-ok"
          data-first-focus={(!danger && !checks) || undefined}
          look={danger ? 'danger' : 'main'}
          disabled={checks !== undefined && keys.length === 0}
          onClick={() => onOk(keys)}
        >
          {okText}
        </Button>
      </div>
    </Overlay>
  )
}
