/*
 * Toolbar parts shared by the photo window and the photo stage: paging, turning and the switch for
 * drawing a box. They hold no state; the host passes in the current values and gets each click
 * back through a callback. The `data-act` names are built from the host's prefix or given whole,
 * so the same buttons can be told apart in each place.
 */
import { ChevronLeft, ChevronRight } from 'lucide-react'
import type { Turn } from '../images/encode'
import { stepIndex } from '../images/references'
import { Button, IconButton } from '../ui/controls/Button'
import styles from './PhotoTools.module.css'

type PagingProps = {
  /**
   * Counts from 0; only the text on the screen adds 1, so index 1 of 2 reads "2 / 2".
   */
  index: number
  count: number
  /**
   * Gets the new index, counted from 0, and is not called at the ends of the list.
   */
  onValue: (index: number) => void
  prefix: string
  /** The name of the number's mark. */
  counter: string
  hint?: string
  /** What the buttons say, and what they say at the ends. */
  titles?: readonly [previous: string, next: string, first: string, last: string]
}

export function PhotoPaging({
  index,
  count,
  onValue,
  prefix,
  counter,
  hint,
  titles: [previous, next, first, last] = ['上一张', '下一张', '上一张', '下一张'],
}: PagingProps) {
  // An undefined step means there is no photo that way. It disables the button, picks the title
  // for the end, and holds back `onValue`.
  const [before, after] = [stepIndex(index, -1, count), stepIndex(index, 1, count)]
  return (
    <div className={styles.group}>
      <IconButton
        size="s"
        data-act={`${prefix}-prev`}
        label="上一张"
        title={before === undefined ? first : previous}
        disabled={before === undefined}
        onClick={() => before !== undefined && onValue(before)}
      >
        <ChevronLeft />
      </IconButton>
      <span data-act={`${prefix}-${counter}`} title={hint} className={styles.number}>
        {`${index + 1} / ${count}`}
      </span>
      <IconButton
        size="s"
        data-act={`${prefix}-next`}
        label="下一张"
        title={after === undefined ? last : next}
        disabled={after === undefined}
        onClick={() => after !== undefined && onValue(after)}
      >
        <ChevronRight />
      </IconButton>
    </div>
  )
}

/**
 * `busy` disables both directions, so a second turn can't be started from here before the first is
 * through.
 */
type TurningProps = { prefix: string; busy: boolean; rotate: (direction: Turn) => Promise<void> }

export const PhotoTurning = ({ prefix, busy, rotate }: TurningProps) => (
  <div className={styles.group}>
    {([-1, 1] as const).map((direction) => {
      // -1 turns left and 1 turns right. The letter is both the React key and the end of the mark,
      // as in "photo-rot-l".
      const [sign, word, act] = direction < 0 ? ['↺', '左转 90°', 'l'] : ['↻', '右转 90°', 'r']
      return (
        <IconButton
          key={act}
          size="s"
          data-act={`${prefix}-rot-${act}`}
          label={word}
          title={`${word}（图片本身会转，并写回文件）`}
          disabled={busy}
          onClick={() => void rotate(direction)}
        >
          {sign}
        </IconButton>
      )
    })}
  </div>
)

/**
 * The host owns `on`; a click only reports the opposite value.
 */
type BoxToggleProps = { on: boolean; onValue: (on: boolean) => void; act: string; className?: string }

/** Switches between looking at the photo and drawing a box around a question. */
export const BoxToggle = ({ on, onValue, act, className }: BoxToggleProps) => (
  <Button
    size="s"
    data-act={act}
    data-on={on ? '1' : '0'}
    title={on ? '关掉圈题，恢复看图 / 拖动' : '在图上圈出一道题，让老师给你详细解答'}
    className={className}
    onClick={() => onValue(!on)}
  >
    {on ? (
      <span>
        取消<span className={styles.long}>画框</span>
      </span>
    ) : (
      <span>
        圈题<span className={styles.long}>详细解答</span>
      </span>
    )}
  </Button>
)
