import { useState } from 'react'
import { useStore } from 'zustand'
import { Button } from '../../ui/controls/Button'
import { Problem } from '../../ui/controls/Note'
import { single } from '../../ui/controls/single'
import { Busy } from '../../ui/controls/Spinner'
import { takeLostFocus } from '../../ui/layers/useFocusInside'
import { CheckResult } from './CheckResult'
import { missedText } from './questions'
import { WRITTEN_CHECK_TEXTS, writtenPassed, writtenVerdicts, type WrittenCheck } from './WrittenCheck'
import { WrittenQuestionCard } from './WrittenQuestionCard'
import styles from './MasteryCheckDialog.module.css'

type WrittenPaneProps = { check: WrittenCheck; onPass: () => void; onClose: () => void }

/** Short questions that are answered by typing or on paper, one at a time. */
export function WrittenPane({ check, onPass, onClose }: WrittenPaneProps) {
  const state = useStore(check.state)
  const { questions, answers, error } = state
  const [at, setAt] = useState(0)
  const question = questions[at]
  const answer = answers[at]
  const passed = writtenPassed(state)
  const verdicts = writtenVerdicts(state)
  const judged = verdicts.filter(Boolean).length
  const right = verdicts.filter((verdict) => verdict === 'right').length

  if (!question || !answer) {
    return (
      <div className={styles.start}>
        {error ? <Problem>{error}</Problem> : <Busy>{WRITTEN_CHECK_TEXTS.prep}</Busy>}
        <Button
          look={error ? 'main' : 'plain'}
          data-act="mc-wretry"
          onClick={single(() => void check.prepare())}
        >
          {WRITTEN_CHECK_TEXTS.retry}
        </Button>
      </div>
    )
  }
  const last = at === questions.length - 1
  // An answered question leads on to one that was left out, also when that lies behind.
  const isJudged = answer.result && answer.result.verdict !== 'unjudged'
  const lead = isJudged && passed === undefined && (verdicts.includes(undefined, at + 1) ? 'next' : 'back')
  return (
    <>
      <nav aria-label="小题" className={styles.steps}>
        <Button
          ref={lead === 'back' ? takeLostFocus : undefined}
          size="s"
          look={lead === 'back' ? 'main' : 'quiet'}
          data-act="mc-wprev"
          disabled={at === 0}
          onClick={single(() => setAt(at - 1))}
        >
          ‹ 上一题
        </Button>
        <span className={styles.place}>
          {at + 1} / {questions.length}
        </span>
        <Button
          ref={lead === 'next' ? takeLostFocus : undefined}
          size="s"
          look={lead === 'next' ? 'main' : 'quiet'}
          data-act="mc-wnext"
          disabled={last}
          onClick={single(() => setAt(at + 1))}
        >
          下一题 ›
        </Button>
      </nav>
      <WrittenQuestionCard
        key={at}
        question={question}
        answer={answer}
        onChange={(change) => check.change(at, change)}
        onSubmit={() => void check.submit(at)}
        onAgain={() => check.again(at)}
      />
      {passed !== undefined && (
        <CheckResult
          passed={passed}
          text={WRITTEN_CHECK_TEXTS[passed ? 'pass' : 'fail'](missedText(questions, verdicts))}
          onPass={onPass}
          onClose={onClose}
        />
      )}
      <p role="status" data-act="mc-status" className={styles.status}>
        {passed === undefined
          ? `已提交 ${judged} / ${questions.length}`
          : `${verdicts.includes('unjudged') ? '批改结束，有的没批成' : '全部批改完了'} · 合格 ${right} / ${questions.length}`}
      </p>
    </>
  )
}
