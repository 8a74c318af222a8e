/*
 * Shows a fixed notice that the conversations of the given day can't be viewed here yet.
 */
import { Empty } from '../ui/controls/Empty'
import styles from './PlainPage.module.css'

export const HistoryWindowPage = ({ initialDate }: { initialDate: string }) => (
  <main className={styles.page}>
    <Empty title="历史对话" text={`${initialDate} 的对话还不能在这里查看。`} />
  </main>
)
