import { useId, useState, type ReactNode } from 'react'
import { Button } from '../ui/controls/Button'
import styles from './Sections.module.css'

type CollapsibleSectionProps = {
  title: string
  /** Names the section in `data-sub`. */
  name: string
  /** What stands beside the title, open or not. */
  summary: ReactNode
  /** Whose conclusion it holds, once there is one. */
  source?: 'ai' | 'manual'
  children: ReactNode
}

/** One of several heads in a row; what an open one holds takes the whole width below them. */
export function CollapsibleSection({ title, name, summary, source, children }: CollapsibleSectionProps) {
  const [open, setOpen] = useState(false)
  const body = useId()
  return (
    <section data-sub={name} className={styles.section}>
      <button
        type="button"
        data-act="hw-sub-head"
        aria-expanded={open}
        aria-controls={open ? body : undefined}
        className={styles.head}
        onClick={() => setOpen(!open)}
      >
        <b {...(source && { 'data-act': 'hw-vsrc', 'data-src': source })}>{title}</b>
        <span className={styles.summary}>{summary}</span>
        <span aria-hidden>{open ? '▾' : '▸'}</span>
      </button>
      {open && (
        <div id={body} className={styles.body}>
          {children}
        </div>
      )}
    </section>
  )
}

/** Keeps a solution out of sight until the pupil wants it, so that they can try first. */
export function MaskedBlock({ label, name, children }: { label: string; name: string; children: ReactNode }) {
  const [shown, setShown] = useState(false)
  return (
    <div data-act="hw-mask-wrap" data-key={name}>
      {shown ? (
        children
      ) : (
        <Button wide data-act="hw-mask" onClick={() => setShown(true)}>
          {label}（点此查看）
        </Button>
      )}
    </div>
  )
}
