import { useStore } from 'zustand'
import { MathText } from '../../rich/MathText'
import { ModelText } from '../../rich/ModelText'
import { Button } from '../../ui/controls/Button'
import { Problem } from '../../ui/controls/Note'
import { single } from '../../ui/controls/single'
import { Busy } from '../../ui/controls/Spinner'
import { AnswerBar, AnswerTime, Hearing } from '../../voice/AnswerBar'
import { useEndInSight } from '../../voice/useEndInSight'
import type { VoiceQuiz } from '../../voice/useVoiceQuiz'
import { CheckResult } from './CheckResult'
import {
  CHECK_AGAIN,
  ORAL_ANSWER_WAIT_MS,
  oralPassed,
  type OralCheck,
  type OralPhase,
  type OralState,
} from './OralCheck'
import { ORAL_QUESTION_COUNT, VERDICT_WORDS } from './questions'
import styles from './MasteryCheckDialog.module.css'

export const WRITTEN_TEST = '书面测试'
const START = '开始测试'

const ORAL_PHASE_TEXTS: Readonly<Record<OralPhase, string>> = {
  idle: `点「${START}」，老师就开始问`,
  prep: '正在出题…',
  ask: '老师在问你，听完了直接开口答',
  wait: '等你说答案…',
  judge: '老师在听你说得对不对…',
  sum: '老师在给你作总结…',
  done: '这一趟问完了',
  error: '这一趟没跑成',
}
const OTHER_WAY = `没有麦克风，就点上面的「${WRITTEN_TEST}」写下来。`

type VoicePaneProps = { check: OralCheck; voice: VoiceQuiz; onPass: () => void; onClose: () => void }

/** A teacher asks about the question in a call; the pupil answers aloud. */
export function VoicePane({ check, voice, onPass, onClose }: VoicePaneProps) {
  const state = useStore(check.state)
  const { phase, questions, at, verdicts, wait, result, error, told } = state
  const start = single(() => void check.start())
  if (phase === 'idle') {
    return (
      <div className={styles.start}>
        <p className={styles.intro}>
          老师就这一道题问你 {ORAL_QUESTION_COUNT} 个小问题，听完了直接开口答。
          <br />
          每题最多想 {ORAL_ANSWER_WAIT_MS / 1000} 秒（界面上会走倒计时）。
        </p>
        <Button look="main" size="l" data-act="mc-vstart" onClick={start}>
          ▶ {START}
        </Button>
        <p className={styles.status}>{ORAL_PHASE_TEXTS.idle}</p>
      </div>
    )
  }
  if (phase === 'error') {
    return (
      <div className={styles.start}>
        <Problem>{error}</Problem>
        <Button look="main" size="l" data-act="mc-retry" onClick={start}>
          {CHECK_AGAIN}
        </Button>
      </div>
    )
  }
  const question = questions[at]
  const passed = oralPassed(state)
  return (
    <>
      <ol aria-label="问题" className={styles.dots}>
        {questions.map(({ no, point }, place) => (
          <li
            key={place}
            data-verdict={verdicts[place] ?? 'open'}
            aria-current={place === at ? 'step' : undefined}
            title={`第 ${no} 问 · ${point}`}
          >
            {place + 1}
          </li>
        ))}
      </ol>
      {phase !== 'done' && (
        <section data-act="mc-vq" className={styles.card}>
          {question ? (
            <>
              {wait && <AnswerTime act="mc" wait={wait} />}
              <p className={styles.point}>
                第 {question.no} 问 · <ModelText text={question.point} />
              </p>
              <p className={styles.asked}>
                <ModelText text={question.q} />
              </p>
              {question.hint && (
                <p className={styles.hint}>
                  提示：
                  <ModelText text={question.hint} />
                </p>
              )}
            </>
          ) : (
            <Busy>正在准备这一趟要问的问题…</Busy>
          )}
        </section>
      )}
      <Lines state={state} voice={voice} />
      {phase === 'done' && (
        <CheckResult
          passed={passed}
          text={result}
          speaking={passed && !told}
          onPass={onPass}
          onClose={onClose}
        />
      )}
      {phase === 'done' ? (
        <p className={styles.ended}>
          {ORAL_PHASE_TEXTS.done}
          {voice.speaking && (
            <Button
              size="s"
              data-act="mc-stop-speak"
              title="别念了"
              onClick={() => voice.surface.speaker.stop()}
            >
              ⏹ 停止朗读
            </Button>
          )}
        </p>
      ) : (
        <AnswerBar
          act="mc"
          voice={voice}
          wait={wait}
          // While the verdict is read aloud, nobody listens any more.
          status={phase === 'judge' && voice.speaking ? undefined : ORAL_PHASE_TEXTS[phase]}
          otherWay={OTHER_WAY}
          skip={{ label: '这题不会 ›', title: '这一问答不上来？点了就跳到下一问' }}
        />
      )}
    </>
  )
}

function Lines({ state: { lines }, voice }: { state: OralState; voice: VoiceQuiz }) {
  const { asrPending, heard } = voice
  const list = useEndInSight()
  return (
    <div ref={list} role="log" className={styles.lines}>
      {lines.map(({ kind, text, verdict }, at) => (
        <p key={at} data-kind={kind} className={styles[kind]}>
          {verdict && <b className={styles[verdict]}>{VERDICT_WORDS[verdict]}</b>}
          {kind === 'me' ? <MathText text={text} /> : <ModelText text={text} />}
        </p>
      ))}
      <Hearing heard={heard} />
      {asrPending && <Busy>语音识别中…</Busy>}
    </div>
  )
}
