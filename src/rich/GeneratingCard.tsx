import { cx } from '../ui/controls/cx'
import styles from './RichReply.module.css'

/** Stands where a card will come; `done` says that the reply ended before the card was whole. */
export const GeneratingCard = ({ label, done = false }: { label: string; done?: boolean }) => (
  <div data-act="rich-generating" role="status" className={cx(styles.generating, done && styles.cut)}>
    <span className={styles.dot} aria-hidden />
    <span>{`${label} · ${done ? '这次没生成完，可重新生成' : '正在生成中...'}`}</span>
  </div>
)
