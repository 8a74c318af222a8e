import type { HomeworkMarkQuestion, Verdict } from '../../common/records/assignment'
import { Button } from '../ui/controls/Button'
import { Chip, Chips } from '../ui/controls/Chip'
import { TextField } from '../ui/controls/TextField'
import { setVerdict } from './markings'
import styles from './QuestionCard.module.css'

const CHOICES: readonly [Verdict, string][] = [
  ['ok', '判对'],
  ['bad', '判错'],
  ['blank', '未作答'],
]

type VerdictPanelProps = {
  assignmentId: string
  question: HomeworkMarkQuestion
  note: string
  onNote: (note: string) => void
}

/** Where the pupil or a parent judges a question; one press stores it with the note. */
export function VerdictPanel({ assignmentId, question, note, onNote }: VerdictPanelProps) {
  const store = (v: Verdict | null) => void setVerdict(assignmentId, question.no, v, note)
  return (
    <div data-act="hw-vpanel" className={styles.panel}>
      <Chips>
        {CHOICES.map(([v, label]) => (
          <Chip
            key={v}
            large
            data-act="hw-vbtn"
            data-v={v}
            on={question.verdict?.v === v}
            onClick={() => store(v)}
          >
            {label}
          </Chip>
        ))}
        <Button
          look="plain"
          data-act="hw-vundo"
          title="撤掉人工结论，回到接口 / 复核的判定"
          onClick={() => store(null)}
        >
          撤销裁决
        </Button>
      </Chips>
      <TextField
        data-act="hw-vinput"
        aria-label="备注"
        placeholder="备注（选填，比如：第一个空漏识别了）"
        value={note}
        onValue={onNote}
      />
      <p className={styles.faint}>
        {`点「${CHOICES.map(([, label]) => label).join(' / ')}」会把上面的备注一起存下来。人工结论优先级最高，重新批改也不会被冲掉。`}
      </p>
    </div>
  )
}
