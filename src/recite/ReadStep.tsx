/*
 * Shows the uncovered paragraph for reading aloud, with a rail that listens and leads on to the
 * masks, and a bar for text the pupil selects. Speech arrives through the voice surface and is
 * handed to `reading`, whose store feeds the tape and the notice, while the number of finished
 * reads comes from the recitation's own store. The surface has to be attached to `reading` while
 * the rail is mounted.
 */
import { Mic, Square } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { useStore } from 'zustand'
import type { Assignment, ReciteParagraph } from '../../common/records/assignment'
import { MathText } from '../rich/MathText'
import { SelectionBar, useTextSelection } from '../selection/SelectionBar'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { askTakeover } from '../voice/hold'
import { useVoiceSurface } from '../voice/hooks'
import { LiveCaption } from '../voice/LiveCaption'
import { ReadTape } from '../voice/ReadTape'
import type { Recitation } from './Recitation'
import { ReciteText } from './ReciteText'
import styles from './Workbench.module.css'

/**
 * Only moves the emphasis and locks nothing. At 2 reads the listening button is the main one, at 3
 * the mask button is; while listening, both are quiet.
 */
const ENOUGH_READS = 3

type ReadStepProps = {
  recitation: Recitation
  assignment: Assignment
  paragraph: ReciteParagraph
  onAsk: (text: string) => void
}

/** First the whole text, to be read aloud until it flows. */
export function ReadStep({ recitation, assignment, paragraph, onAsk }: ReadStepProps) {
  // Shared by `useTextSelection` and ReciteText, which ties the selection bar to the paragraph's
  // own text and not to the hint or the rail.
  const box = useRef<HTMLDivElement>(null)
  const { target, clear } = useTextSelection(box)
  const { id: assignmentId, subject } = assignment
  return (
    <>
      <div className={styles.page}>
        <p className={styles.hint}>
          先朗读几遍读顺，再遮起来背。读出声，读完一遍点一下就行——读几遍都行，想直接遮也可以。
        </p>
        <div className={styles.scroll}>
          <ReciteText ref={box} paragraph={paragraph}>
            {({ text }) => <MathText text={text} />}
          </ReciteText>
        </div>
      </div>
      <ReadRail recitation={recitation} assignmentId={assignmentId} />
      <SelectionBar
        target={target}
        bag={{ subject, source: '背诵工作台', assignmentId }}
        onAsk={onAsk}
        onClose={clear}
      />
    </>
  )
}

/**
 * A component of its own, so that what changes while the pupil speaks renders the rail and leaves
 * the paragraph and its formulas alone.
 */
function ReadRail({ recitation, assignmentId }: { recitation: Recitation; assignmentId: string }) {
  const { reading } = recitation
  const passed = useStore(recitation.state, (state) => state.passed)
  // Taken without a selector, so each change of the reading state renders the rail. Caption, tape
  // and notice stay out of the page until `used` is set.
  const { listening, tape, notice, used } = useStore(reading.state)
  // The name carries the assignment's id, so each assignment has its own surface. `hear` and
  // `notice` are passed as bare functions and must work without being called on `reading`; `hear`
  // gets both whole utterances and streamed text.
  const { surface } = useVoiceSurface(`recite-ai:${assignmentId}`, {
    streamMode: 'live',
    confirmTakeover: askTakeover,
    onUtterance: reading.hear,
    onStreamText: reading.hear,
    onNotice: reading.notice,
  })
  // As a layout effect it leaves before the hook above ends the surface, and the last words still count.
  useLayoutEffect(() => reading.attach(surface), [reading, surface])
  const enough = passed >= ENOUGH_READS
  return (
    <aside className={styles.rail}>
      <Button
        wide
        size="l"
        look={listening || enough ? 'quiet' : 'main'}
        data-act="recite-read-done"
        aria-pressed={listening}
        title={
          listening
            ? '正在把读出的话一句一句转成文字，点一下停'
            : '出声读三遍，点一下开始听；读出来的话会一句一句写成文字'
        }
        icon={listening ? <Square aria-hidden /> : <Mic aria-hidden />}
        onClick={single(() => (listening ? reading.stop() : reading.start()))}
      >
        {listening ? '正在听你读，点击停止' : `出声读三遍（${passed}次）`}
      </Button>
      <Button
        wide
        size="l"
        look={enough && !listening ? 'main' : 'quiet'}
        data-act="recite-mask-enter"
        title="遮起来自测（读几遍都能开始）"
        onClick={() => recitation.cover()}
      >
        然后点此处，用遮盖法背诵
      </Button>
      {used && (
        <div className={styles.heard}>
          {notice && <Note data-act="recite-read-notice">{notice}</Note>}
          <LiveCaption call={surface.call} act="recite-stream-caption" className={styles.caption} />
          <ReadTape act="recite-read-tape" text={tape} className={styles.tape} />
        </div>
      )}
    </aside>
  )
}
