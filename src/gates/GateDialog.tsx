import { useEffect, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { bridge } from '../bridge'
import { AnswerBar, AnswerTime, Hearing } from '../voice/AnswerBar'
import { useEndInSight } from '../voice/useEndInSight'
import type { VoiceQuiz } from '../voice/useVoiceQuiz'
import { StarIcon } from '../reward/StarBadge'
import { expressionDone } from '../assignment/starRules'
import { ModelText } from '../rich/ModelText'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Busy } from '../ui/controls/Spinner'
import type { GateState, GateTalk } from './GateTalk'
import type { GatePhase } from './phaseHint'
import styles from './GateDialog.module.css'

export interface GateDialogProps<Kind extends string> {
  assignment: Assignment
  kind: Kind
  /** Offered, but not asked for. */
  optional: boolean
  /** Without a gate the pupil skipped it. */
  onPass: (gate?: 'quiz' | 'summary') => void
  onCancel: () => void
}

/** What the two checks say differently. */
export interface GateWords {
  title: string
  close: string
  intro: string
  /** Without it there is nothing to begin. */
  start?: string
  skip: string
  skipTitle: string
  retry: string
  /** What the teacher is doing in each phase. */
  status: Partial<Record<GatePhase, string>>
  busy: Partial<Record<GatePhase, string>>
}

type Props = {
  /** Begins every `data-act` name. */
  act: 'quiz' | 'sum'
  words: GateWords
  assignment: Assignment
  talk: GateTalk
  voice: VoiceQuiz
  /** What to know right now, above the lines. */
  live?: ReactNode
  progress?: ReactNode
  /** Stands below the lines once there is a result. */
  result?: ReactNode
  canSkipStep?: boolean
  onSkip?: () => void
  /** The way out when the teacher can't be reached. */
  onLater: () => void
  onCancel: () => void
}

/** A talk with the teacher from its first word to its result. */
export function GateDialog(props: Props) {
  const {
    act,
    words,
    assignment,
    talk,
    voice,
    live,
    progress,
    result,
    canSkipStep,
    onSkip,
    onLater,
    onCancel,
  } = props
  const state = useStore(talk.state)
  const { phase, error } = state
  useEffect(() => bridge.onWindowAway(() => talk.leave()), [talk])
  const talking = phase !== 'idle' && phase !== 'error'
  const skip = onSkip && (
    <Button
      look={words.start ? 'plain' : 'main'}
      data-act={`${act}-opt-skip`}
      title={words.skipTitle}
      onClick={onSkip}
    >
      {words.skip}
    </Button>
  )
  const wayOut =
    skip ||
    (state.stuck && (
      <Button
        data-act={`${act}-later`}
        title="老师这会儿联系不上，不耽误你交作业；这一步的星星这次不点亮"
        onClick={onLater}
      >
        先标记完成
      </Button>
    ))
  return (
    <ModalDialog
      title={words.title}
      data-phase={phase}
      mask={{ 'data-act': `${act}-dialog` }}
      closeButton={{ 'data-act': `${act}-close`, title: words.close }}
      onClose={onCancel}
      // A press beside it must not end what the pupil is telling.
      onMask={() => {}}
      className={talking ? styles.talking : undefined}
      bodyClass={styles.body}
    >
      {phase === 'idle' && (
        <div data-act={`${act}-idle`} className={styles.start}>
          <p className={styles.intro}>{words.intro}</p>
          {words.start && (
            <Button
              look="main"
              size="l"
              data-act={`${act}-start`}
              end={<StarIcon lit={expressionDone(assignment)} rule="told" act={`${act}-start-star`} />}
              onClick={() => void talk.start()}
            >
              {words.start}
            </Button>
          )}
          {skip}
        </div>
      )}
      {phase === 'error' && (
        <div data-act={`${act}-error`} className={styles.start}>
          <Problem>{error}</Problem>
          <Button look="main" size="l" data-act={`${act}-retry`} onClick={() => void talk.start()}>
            {words.retry}
          </Button>
          {wayOut}
        </div>
      )}
      {talking && (
        <>
          {live}
          {phase === 'wait' && state.wait && <AnswerTime act={act} wait={state.wait} />}
          <Lines state={state} voice={voice} busy={words.busy[phase]} />
          {state.thinking && state.stuck && (
            <div data-act={`${act}-slow`} className={styles.result}>
              <Note>老师想得有点久。可以再等等，也可以不等了。</Note>
              {wayOut}
            </div>
          )}
          {progress}
          {result || (
            <AnswerBar
              act={act}
              voice={voice}
              wait={phase === 'wait' ? state.wait : undefined}
              // While the reply is read aloud, nobody listens any more.
              status={phase === 'judge' && voice.speaking ? undefined : words.status[phase]}
              typing
              skip={canSkipStep && { label: '跳过这一步 ›', title: '这一步答不上来？点了就跳过去' }}
            />
          )}
        </>
      )}
    </ModalDialog>
  )
}

function Lines({ state, voice, busy }: { state: GateState; voice: VoiceQuiz; busy?: string }) {
  const { lines, phase, thinking } = state
  const { asrPending, heard } = voice
  const list = useEndInSight()
  const waits = phase === 'prep' || thinking ? busy : undefined
  return (
    <div ref={list} role="log" className={styles.lines}>
      {lines.map(({ kind, text }, at) => (
        <p key={at} data-kind={kind} className={styles[kind]}>
          {kind === 'me' ? text : <ModelText text={text} />}
        </p>
      ))}
      <Hearing heard={heard} />
      {asrPending ? <Busy>语音识别中…</Busy> : waits && <Busy>{waits}</Busy>}
    </div>
  )
}

const QUIZ_AUTO_CONFIRM_S = 10

/** The main button of a passed check; presses itself when nobody does. */
export function ConfirmSoon({ act, onConfirm }: { act: string; onConfirm: () => void }) {
  const [left, setLeft] = useState(QUIZ_AUTO_CONFIRM_S)
  useEffect(() => {
    const timer = setInterval(() => setLeft((seconds) => Math.max(0, seconds - 1)), 1000)
    return () => clearInterval(timer)
  }, [])
  useEffect(() => {
    if (left === 0) onConfirm()
  }, [left, onConfirm])
  return (
    <Button look="main" size="l" data-act={act} onClick={onConfirm}>
      确认完成（{left}秒后自动确认）
    </Button>
  )
}
