import { AppWindow } from 'lucide-react'
import { useId, useLayoutEffect, useSyncExternalStore, type CSSProperties } from 'react'
import { createPortal } from 'react-dom'
import { cx } from '../controls/cx'
import { useHere } from '../layers/here'
import { ChromeButton } from './ChromeButtons'
import { ownPresses, stop } from './presses'
import styles from './Chrome.module.css'

/** Lifts the pill of a floating panel above the floating windows. */
export const FLOATING_PILL = styles.floating

// All pills share the lower right corner, so each needs to know its place in the pile.
let pile: string[] = []
const watchers = new Set<() => void>()
const watch = (watcher: () => void) => {
  watchers.add(watcher)
  return () => watchers.delete(watcher)
}
function change(next: string[]) {
  pile = next
  watchers.forEach((watcher) => watcher())
}

function usePlace(): number {
  const id = useId()
  useLayoutEffect(() => {
    change([...pile, id])
    return () => change(pile.filter((one) => one !== id))
  }, [id])
  return Math.max(
    0,
    useSyncExternalStore(watch, () => pile.indexOf(id)),
  )
}

type PillProps = {
  title: string
  onRestore: () => void
  onClose: () => void
  className?: string
  restoreAct?: string
}

/** Stands for a minimised dialog or panel, while its room is shown. */
export const MinimizedPill = (props: PillProps) => useHere() && <Pill {...props} />

function Pill({ title, onRestore, onClose, className, restoreAct = 'modal-restore' }: PillProps) {
  const place = usePlace()
  return createPortal(
    <div
      className={cx(styles.pill, className)}
      style={{ '--place': place } as CSSProperties}
      {...ownPresses}
      onClick={stop}
    >
      <button
        type="button"
        data-act={restoreAct}
        title="点击恢复"
        className={styles.restore}
        onClick={onRestore}
      >
        <AppWindow aria-hidden />
        <span>{title}</span>
      </button>
      <ChromeButton data-act="modal-close" label="关闭" close onClick={onClose} />
    </div>,
    document.body,
  )
}
