import { useMemo } from 'react'
import { useStore } from 'zustand'
import { PastStars } from '../reward/PastStars'
import { StarIcon } from '../reward/StarBadge'
import { Button } from '../ui/controls/Button'
import { ConfirmSoon, GateDialog, type GateDialogProps, type GateWords } from './GateDialog'
import { SUM_AGAIN, SUMMARY_OPENINGS, summarySteps, type SummaryKind } from './summarySteps'
import { useGateTalk } from './useGateTalk'
import styles from './GateDialog.module.css'

const WORDS: Omit<GateWords, 'intro'> = {
  title: '语音总结',
  close: '取消小结（这份作业不会标记完成）',
  start: '▶ 开始小结',
  skip: '这次不总结了，直接标记为已完成',
  skipTitle: '小结不是必须的：跳过也不会影响标记完成',
  retry: SUM_AGAIN,
  status: {
    prep: '正在接通…',
    ask: '老师在念小结的几个方向，听完了直接开口说',
    wait: '等你说…',
    judge: '老师在听你说…',
  },
  busy: { prep: '正在接通…', judge: '老师在听你说…' },
}

/** The pupil tells how the paper or the essay went. */
export function VoiceSummaryDialog(props: GateDialogProps<SummaryKind>) {
  const { assignment, kind, optional, onPass, onCancel } = props
  const steps = useMemo(() => summarySteps(kind), [kind])
  const { talk, voice } = useGateTalk('summary', assignment, kind, steps)
  const done = useStore(talk.state, ({ phase }) => phase === 'done')

  const confirm = () => {
    const detail = JSON.stringify({ kind, passed: true, rounds: 1, correct: 0, total: 0 })
    if (talk.finish('assign.summary', 'ok', detail)) onPass('summary')
  }
  /** What a teacher has heard in an earlier try counts all the same. */
  const leave = (detail: string) => {
    if (talk.state.getState().earned) return confirm()
    if (talk.finish('assign.summary', 'partial', detail)) onPass()
  }
  const later = () => leave(JSON.stringify({ kind, passed: false, rounds: 1, correct: 0, total: 0 }))
  const skip = () => leave('未要求小总结，学生选择跳过、直接标记完成')
  return (
    <GateDialog
      act="sum"
      words={{ ...WORDS, intro: SUMMARY_OPENINGS[kind] }}
      assignment={assignment}
      talk={talk}
      voice={voice}
      result={
        done && (
          <section data-act="sum-result" className={styles.result}>
            <p className={styles.passed}>
              <StarIcon lit rule="told" />
              小结说完了，可以标记完成了。
            </p>
            <PastStars assignment={assignment} />
            <div className={styles.buttons}>
              <ConfirmSoon act="sum-pass" onConfirm={confirm} />
              <Button size="l" data-act="sum-retry" onClick={() => void talk.start()}>
                再小结一次
              </Button>
            </div>
          </section>
        )
      }
      onSkip={optional ? skip : undefined}
      onLater={later}
      onCancel={onCancel}
    />
  )
}
