/*
 * Draws the mastered and the open questions as two arcs of one ring, with a button for each below
 * it. Arcs and buttons report the same two states to the host. The ring is hidden from screen
 * readers, so the buttons carry the choice there. A state without questions gets no arc but keeps
 * its button.
 */
import type { WrongState } from '../../../common/records/study'
import type { WrongTally } from '../../assignment/wrongStats'
import { Button } from '../../ui/controls/Button'
import styles from './charts.module.css'

const RING_RADIUS = 32
/**
 * The length of the whole ring, about 201. A ratio of 0.25 gives a mastered dash of about 50, and
 * the open dash of about 151 is shifted by those 50 to begin where it ends.
 */
const AROUND = 2 * Math.PI * RING_RADIUS

type ProgressRingProps = { tally: WrongTally; onPickState: (state: WrongState) => void }

/** How much of the book is mastered. */
export function ProgressRing({ tally: { open, mastered, ratio }, onPickState }: ProgressRingProps) {
  // Shared by the track and both arcs, which have to lie exactly on each other.
  const ring = { cx: 40, cy: 40, r: RING_RADIUS }
  return (
    <div className={styles.progress}>
      <svg data-act="wbc-ring" aria-hidden viewBox="0 0 80 80" width={76} height={76} className={styles.ring}>
        <circle {...ring} />
        {mastered > 0 && (
          <circle
            {...ring}
            data-act="wbc-ring-done"
            strokeDasharray={`${ratio * AROUND} ${AROUND}`}
            className={styles.done}
            onClick={() => onPickState('mastered')}
          >
            <title>{`已掌握 ${mastered} 条 · 点这里只看已掌握`}</title>
          </circle>
        )}
        {open > 0 && (
          <circle
            {...ring}
            data-act="wbc-ring-open"
            strokeDasharray={`${(1 - ratio) * AROUND} ${AROUND}`}
            strokeDashoffset={-ratio * AROUND}
            className={styles.open}
            onClick={() => onPickState('open')}
          >
            <title>{`待复习 ${open} 条 · 点这里只看待复习`}</title>
          </circle>
        )}
      </svg>
      <div className={styles.legend}>
        <Button look="plain" size="s" data-act="wbc-legend-open" onClick={() => onPickState('open')}>
          待复习 {open}
        </Button>
        <Button look="plain" size="s" data-act="wbc-legend-done" onClick={() => onPickState('mastered')}>
          已掌握 {mastered}
        </Button>
      </div>
    </div>
  )
}
