import { useState, type ReactNode } from 'react'
import type { HomeworkMarkQuestion, Verdict } from '../../common/records/assignment'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { initialVerdict, reviewVerdict } from './verdicts'
import styles from './Navigator.module.css'

type NavigatorProps = {
  questions: readonly HomeworkMarkQuestion[]
  reviewing: readonly number[]
  selected: number | undefined
  onSelect: (no: number) => void
}

/** Every question in a column, with what each of the three has said about it. */
export function Navigator({ questions, reviewing, selected, onSelect }: NavigatorProps) {
  const [open, setOpen] = useState(false)
  const list = questions.toSorted((a, b) => a.no - b.no)
  const chip = (no: number, act: string, verdict: Verdict | undefined, more = '') => (
    <button
      type="button"
      data-act={act}
      title={`题 ${no}${more}`}
      aria-pressed={no === selected}
      className={cx(styles.chip, styles[verdict ?? 'blank'])}
      onClick={() => onSelect(no)}
    >
      {no}
    </button>
  )
  const row = (label: string, cell: (question: HomeworkMarkQuestion) => ReactNode) => (
    <tr>
      <th scope="row" data-act="hw-nav-label">
        {label}
      </th>
      {list.map((question) => (
        <td key={question.no}>{cell(question)}</td>
      ))}
    </tr>
  )
  return (
    <div data-act="hw-nav-wrap" className={styles.wrap}>
      {open && (
        <div className={styles.scroll}>
          <table data-act="hw-nav3" className={styles.grid}>
            <tbody>
              {row('初核', (question) => chip(question.no, 'hw-nav-chip', initialVerdict(question)))}
              {row('复核', (question) => {
                const { no, aiReview } = question
                if (reviewing.includes(no)) {
                  return (
                    <span data-act="hw-reviewing" title="正在复核…">
                      复核中…
                    </span>
                  )
                }
                if (aiReview?.error) {
                  return (
                    <span
                      data-act="hw-review-failed"
                      title={`复核失败：${aiReview.error}`}
                      className={styles.failed}
                    >
                      ✗
                    </span>
                  )
                }
                return aiReview && chip(no, 'hw-nav-review', reviewVerdict(question), '（已复核）')
              })}
              {row(
                '人工',
                ({ no, verdict }) => verdict && chip(no, 'hw-nav-manual', verdict.v, '（人工已判）'),
              )}
            </tbody>
          </table>
        </div>
      )}
      <Button
        size="s"
        look="plain"
        data-act="hw-nav-toggle"
        aria-expanded={open}
        onClick={() => setOpen(!open)}
      >
        {open ? '收起题目序号' : '展开题目序号'}
      </Button>
    </div>
  )
}
