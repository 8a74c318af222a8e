/*
 * Shows the cause map of one question above a box for the pupil's own summary. The item is laid
 * out into a map; a map with nothing but the question gives way to a note. Unsent summaries live
 * in a module-level store that outlasts the window, while the text being edited is state of the
 * summary box. That box reads its text only when it mounts, so its key decides when it starts
 * afresh.
 */
import { useMemo, useState } from 'react'
import type { WrongItem } from '../../../common/records/study'
import { useDialogDrag } from '../../ui/chrome/dialogDrag'
import { ModalDialog } from '../../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../../ui/chrome/windowMode'
import { Button } from '../../ui/controls/Button'
import { Note } from '../../ui/controls/Note'
import { CauseDiagram } from './CauseDiagram'
import { buildCauseGraph, type CauseKind } from './layout'
import { CAUSE_REACH } from './reach'
import { storedCauseGraph } from './readCauses'
import { SelfSummaryBox } from './SelfSummaryBox'
import styles from './causes.module.css'

/**
 * In the order of the map's columns, left to right. The question is listed without a number, since
 * a map has exactly one.
 */
const LEGEND: readonly { kind: CauseKind; label: string }[] = [
  { kind: 'stem', label: '本题' },
  { kind: 'kp', label: '知识点' },
  { kind: 'pit', label: '易错点' },
  { kind: 'cause', label: '可能的错因' },
]

/** What was written and not sent, so that closing the window by mistake loses nothing. */
const drafts = new Map<string, string>()

type CauseGraphWindowProps = {
  item: WrongItem
  selfSummary?: string
  onSummarySubmit: (text: string) => void
  onClose: () => void
}

/** Why a question went wrong, as a map, and the pupil's own summary of it. */
export function CauseGraphWindow(props: CauseGraphWindowProps) {
  const { item, selfSummary = '', onSummarySubmit, onClose } = props
  const { id, question, subject, photos = [] } = item
  const window = useModalWindowMode()
  const { head, style } = useDialogDrag(window.mode === 'normal', CAUSE_REACH)
  // Recomputed when the item object is replaced; a change made inside the same object would not
  // show.
  const map = useMemo(() => buildCauseGraph(item), [item])
  // The question's own box is placed even when nothing else is known, so one box means an empty
  // map.
  const empty = map.boxes.length === 1
  // Without stored entries the map can only come from the knowledge point and the reason, which
  // the note under it tells the pupil.
  const made = !empty && storedCauseGraph(item).length === 0
  // Another id, number or photo gives another draft. An emptied box is kept as an empty draft,
  // which still wins over the stored summary, because only a missing entry falls back to it.
  const draft = [id, question, ...photos].join(' ')
  // Another number is another box, which begins with what is stored.
  const [begun, setBegun] = useState(0)
  return (
    <ModalDialog
      title="错因分析"
      titleAct="wg-title"
      window={window}
      width="xl"
      more={
        <span data-act="wg-sub">
          {question || '未标号'}
          {subject && ` · ${subject}`}
        </span>
      }
      head={{ ...head, 'data-act': 'wg-head' }}
      pill={{ title: ['错因分析图谱', question].filter(Boolean).join(' · '), restoreAct: 'wg-restore' }}
      aside={<span className={styles.way}>顺着箭头看：这一道题考什么 → 通常栽在哪一步 → 为什么会栽</span>}
      foot={
        <Button data-act="wg-close" onClick={onClose}>
          关闭
        </Button>
      }
      style={style}
      bodyClass={styles.body}
      data-act="wg-win"
      data-place={window.isFull ? 'full' : style ? 'placed' : 'centred'}
      onClose={onClose}
    >
      <div data-act="wg-box" data-id={id} data-empty={empty || undefined} className={styles.map}>
        <ul data-act="wg-legend" className={styles.legend}>
          {LEGEND.map(({ kind, label }) => (
            <li key={kind} data-kind={kind}>
              {label}
              {kind !== 'stem' && ` ×${map.counts[kind]}`}
            </li>
          ))}
        </ul>
        {empty ? (
          <Note data-act="wg-empty">这道题还没有写明知识点和错因，画不出图。</Note>
        ) : (
          <div data-act="wg-canvas" className={styles.canvas}>
            <CauseDiagram map={map} />
          </div>
        )}
        {made && <Note data-act="wg-note">这张图是按知识点和错因拼出来的。</Note>}
      </div>
      <section data-act="wg-sum" className={styles.own}>
        <h3 data-act="wg-sum-title">自我总结</h3>
        <SelfSummaryBox
          key={`${draft} ${begun}`}
          prefix="wg-summary"
          text={drafts.get(draft) ?? selfSummary}
          onText={(text) => drafts.set(draft, text)}
          onCancel={() => {
            drafts.delete(draft)
            // Deleting from the store renders nothing by itself; the changed key mounts a new box,
            // which then reads the stored summary.
            setBegun(begun + 1)
          }}
          onSubmit={(text) => {
            // A draft left here would come back at the next opening in place of the stored
            // summary.
            drafts.delete(draft)
            // The answer comes beside the homework, where this window would cover it.
            onClose()
            onSummarySubmit(text)
          }}
        />
      </section>
    </ModalDialog>
  )
}
