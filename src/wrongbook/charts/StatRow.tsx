import { cx } from '../../ui/controls/cx'
import styles from './charts.module.css'

type StatRowProps = {
  act: string
  name: string
  counts: { open: number; mastered: number }
  /** The largest total of the card, which fills the width. */
  most: number
  on: boolean
  /** What it stands for in the filter. */
  value: string
  /** Missing for a sum of several, which no filter can show. */
  onPick?: (value: string) => void
  /** The name gets a line of its own. */
  long?: boolean
}

/** One name with its open and its mastered questions; a press shows them, another takes that back. */
export function StatRow({ act, name, counts, most, on, value, onPick, long }: StatRowProps) {
  const { open, mastered } = counts
  const share = (count: number) => ({ width: `${(count / most) * 100}%` })
  return (
    <button
      type="button"
      data-act={act}
      aria-pressed={on}
      disabled={!onPick}
      title={`${name}：待复习 ${open} · 已掌握 ${mastered}${on ? '（再点一下取消）' : ''}`}
      className={cx(styles.row, long && styles.long)}
      onClick={() => onPick?.(on ? '' : value)}
    >
      <span className={styles.name}>{name}</span>
      <span className={styles.bar}>
        <span className={styles.open} style={share(open)} />
        <span className={styles.done} style={share(mastered)} />
      </span>
      <b>{open}</b>
    </button>
  )
}
