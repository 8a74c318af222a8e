/*
 * Shows the floating panel in which a pupil reads a text aloud and sees the count grow. A
 * ReadAloudRun, kept for as long as the reading is mounted, does the counting, and its listener
 * gets utterances, stream text and notices from the voice surface. The panel draws from two
 * stores, the run's for total, hint and stars and the listener's for the tape and the microphone's
 * state. Attaching the surface starts the listening by itself; a stop, a close or an unmount sends
 * the words not yet reported through onCommit.
 */
import { Mic, Square } from 'lucide-react'
import { useLayoutEffect, useState } from 'react'
import { useStore } from 'zustand'
import { DockPanel } from '../ui/floating/DockPanel'
import { useEscape } from '../ui/layers/useEscape'
import { LiveCaption } from '../voice/LiveCaption'
import { ReadTape } from '../voice/ReadTape'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { askTakeover } from '../voice/hold'
import { useVoiceSurface } from '../voice/hooks'
import type { ReadAloudPane } from '../assignment/readAloud'
import { ReadAloudRun } from './ReadAloudRun'
import styles from './ReadAloudFloat.module.css'

const PANE_LABELS: Record<ReadAloudPane, string> = { map: '思维导图', preview: '知识清单' }
const SIZE = { width: 260, height: 350 }

export type ReadAloudFloatProps = {
  act: string
  assignmentId: string
  pane: ReadAloudPane
  sourceText: string
  /**
   * This and the count below are read once, when the reading mounts; later values are ignored
   * until the assignment or pane changes.
   */
  initialText: string
  initialChars: number
  /** What was recognised since the last report, and whether the pane passes now. */
  onCommit: (pane: ReadAloudPane, chars: number, passed: boolean, text: string) => void
  onClose: () => void
}

/** Another pane or assignment is another reading. */
export const ReadAloudFloat = (props: ReadAloudFloatProps) => (
  <Reading key={`${props.assignmentId}:${props.pane}`} {...props} />
)

function Reading(props: ReadAloudFloatProps) {
  const { act, assignmentId, pane, sourceText, initialText, initialChars, onCommit, onClose } = props
  const reading = {
    sourceText,
    // The pane is bound here, so a report made while switching panes still names the one that was
    // read.
    onCommit: (chars: number, passed: boolean, text: string) => onCommit(pane, chars, passed, text),
  }
  // Made once per mount. If the parent saves a report and passes a larger count back, the total
  // doesn't add it a second time.
  const [run] = useState(() => new ReadAloudRun(reading, { text: initialText, chars: initialChars }))
  // Without a dependency list this runs after every render, so that a report uses the newest
  // source text and callback.
  useLayoutEffect(() => run.update(reading))
  const { surface } = useVoiceSurface(`read-aloud:${assignmentId}:${pane}:${act}`, {
    streamMode: 'live',
    confirmTakeover: askTakeover,
    onUtterance: run.listener.hear,
    onStreamText: run.listener.hear,
    onNotice: run.listener.notice,
  })
  // As a layout effect it leaves before the hook above ends the surface, and the last words still count.
  useLayoutEffect(() => run.attach(surface), [run, surface])

  const close = () => {
    // Stopping comes first, so the last words are reported before the parent removes the panel.
    run.listener.stop()
    onClose()
  }
  // Else the key would close the board below.
  useEscape(close, 'floating')

  const { total, hint, flights } = useStore(run.state)
  const { listening, tape, notice } = useStore(run.listener.state)
  // The star flies while more have been earned than have landed: the first makes it 1 > 0, and the
  // end of its animation makes it 1 > 1, which removes it.
  const [landed, setLanded] = useState(0)
  return (
    <DockPanel
      compact
      topLayer
      act={act}
      title={`开口朗读 · ${PANE_LABELS[pane]}`}
      fixedSize={SIZE}
      onClose={close}
    >
      <div className={styles.body}>
        <Button
          wide
          size="l"
          look={listening ? 'quiet' : 'main'}
          data-act={`${act}-toggle`}
          aria-pressed={listening}
          icon={listening ? <Square aria-hidden /> : <Mic aria-hidden />}
          onClick={single(() => (listening ? run.listener.stop() : run.start()))}
        >
          {listening ? '正在听你读，点击停止' : '开口朗读'}
        </Button>
        {notice ? (
          <Note data-act={`${act}-notice`}>{notice}</Note>
        ) : (
          hint && (
            <Note tone="right" data-act={`${act}-match-hint`}>
              {hint}
            </Note>
          )
        )}
        {flights > landed && (
          <span
            key={flights}
            data-act={`${act}-star-fly`}
            aria-hidden
            className={styles.star}
            onAnimationEnd={() => setLanded(flights)}
          >
            ⭐
          </span>
        )}
        <LiveCaption
          call={surface.call}
          inviting={false}
          act={`${act}-stream-caption`}
          className={styles.caption}
        />
        <ReadTape act={`${act}-tape`} text={tape} />
        <p data-act={`${act}-stat`} className={styles.count}>
          已朗读{total}字
        </p>
      </div>
    </DockPanel>
  )
}
