import { useEffect, useRef, useState, type ReactNode } from 'react'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { bridge } from '../bridge'
import { LiveCaption } from '../voice/LiveCaption'
import { StarIcon } from '../reward/StarBadge'
import { expressionDone } from '../assignment/starRules'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import { single } from '../ui/controls/single'
import { Busy } from '../ui/controls/Spinner'
import { TextField } from '../ui/controls/TextField'
import type { GateState, GateTalk } from './GateTalk'
import type { GatePhase } from './phaseHint'
import type { VoiceQuiz } from './useVoiceQuiz'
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
  start: string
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
  onCancel: () => void
}

/** A talk with the teacher from its first word to its result. */
export function GateDialog(props: Props) {
  const { act, words, assignment, talk, voice, live, progress, result, canSkipStep, onSkip, onCancel } = props
  const state = useStore(talk.state)
  const { phase, error } = state
  useEffect(() => bridge.onWindowAway(() => talk.leave()), [talk])
  const talking = phase !== 'idle' && phase !== 'error'
  const skip = onSkip && (
    <Button look="plain" data-act={`${act}-opt-skip`} title={words.skipTitle} onClick={onSkip}>
      {words.skip}
    </Button>
  )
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
          <Button
            look="main"
            size="l"
            data-act={`${act}-start`}
            end={<StarIcon lit={expressionDone(assignment)} rule={3} act={`${act}-start-star`} />}
            onClick={() => void talk.start()}
          >
            {words.start}
          </Button>
          {skip}
        </div>
      )}
      {phase === 'error' && (
        <div data-act={`${act}-error`} className={styles.start}>
          <Problem>{error}</Problem>
          <Button look="main" size="l" data-act={`${act}-retry`} onClick={() => void talk.start()}>
            {words.retry}
          </Button>
          {skip}
        </div>
      )}
      {talking && (
        <>
          {live}
          {phase === 'wait' && state.wait && <Countdown act={act} wait={state.wait} />}
          <Lines state={state} voice={voice} busy={words.busy[phase]} />
          {progress}
          {result || (
            <Foot
              act={act}
              state={state}
              status={words.status[phase]}
              voice={voice}
              canSkipStep={canSkipStep}
            />
          )}
        </>
      )}
    </ModalDialog>
  )
}

/** Whole seconds that are left of a wait. */
function useSecondsLeft({ since, ms }: { since: number; ms: number }): number {
  const [now, setNow] = useState(since)
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return Math.max(0, Math.round((since + ms - Math.max(now, since)) / 1000))
}

function Countdown({ act, wait }: { act: string; wait: { since: number; ms: number } }) {
  const left = useSecondsLeft(wait)
  const total = Math.round(wait.ms / 1000)
  return (
    <div data-act={`${act}-countdown`} data-left={left} data-total={total} className={styles.countdown}>
      <Progress bare label="还可以说多久" value={(left / Math.max(1, total)) * 100} />
      <span>{left} 秒</span>
    </div>
  )
}

function Lines({ state, voice, busy }: { state: GateState; voice: VoiceQuiz; busy?: string }) {
  const { lines, phase, thinking } = state
  const { asrPending, heard } = voice
  const list = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [lines.length, asrPending, heard, phase])
  const waits = phase === 'prep' || thinking ? busy : undefined
  return (
    <div ref={list} role="log" className={styles.lines}>
      {lines.map(({ kind, text }, at) => (
        <p key={at} data-kind={kind} className={styles[kind]}>
          {text}
        </p>
      ))}
      {heard && (
        <p data-kind="hearing" className={styles.hearing}>
          {heard}
          <small>（接着说就好，停一会儿就算说完）</small>
        </p>
      )}
      {asrPending ? <Busy>语音识别中…</Busy> : waits && <Busy>{waits}</Busy>}
    </div>
  )
}

type FootProps = {
  act: string
  state: GateState
  status?: string
  voice: VoiceQuiz
  canSkipStep?: boolean
}

function Foot({ act, state, status, voice, canSkipStep }: FootProps) {
  const { surface, answers, calling, recording, elapsed, speaking, userSpeaking, notice, voiceLocked } = voice
  const waiting = state.phase === 'wait'
  const noCall = voiceLocked
    ? '麦克风正被另一处的通话用着。可以打字回答，或者先关上这里，结束那边再来。'
    : notice || '通话没有接通。可以按「说一句」来回答，也可以打字。'
  return (
    <footer className={styles.foot}>
      <LiveCaption stream={surface.call.stream} show={calling} act="quiz-stream-caption" />
      {waiting && !calling && (
        <>
          {!recording && <Note>{noCall}</Note>}
          <TypedAnswer act={act} voice={voice} />
        </>
      )}
      <div className={styles.bar}>
        <Button
          data-act={`${act}-call`}
          data-on={calling ? '1' : '0'}
          title={calling ? '结束实时通话' : '重新接通实时通话'}
          onClick={single(() => void surface.toggleCall())}
        >
          {calling ? '📞 结束通话' : '📞 接通通话'}
        </Button>
        <Button
          look={recording ? 'main' : 'quiet'}
          data-act={`${act}-mic`}
          data-on={recording ? '1' : '0'}
          title={calling ? '通话中不用点，直接说就行' : '按住说一句，说完再点一次发送'}
          disabled={calling}
          onClick={single(() => void surface.toggleMic())}
        >
          {recording ? `⏹ 停止（${elapsed}s）` : '🎤 说一句'}
        </Button>
        {speaking && (
          <Button data-act={`${act}-stop-speak`} title="别念了" onClick={() => surface.speaker.stop()}>
            ⏹ 停止朗读
          </Button>
        )}
        <span data-act={`${act}-status`} className={styles.status}>
          {status}
          {waiting && state.wait && <Left wait={state.wait} />}
          {userSpeaking && ' · 听到你在说'}
        </span>
        {canSkipStep && (
          <Button
            look="plain"
            data-act={`${act}-skip`}
            title="这一步答不上来？点了就跳过去"
            disabled={!waiting}
            onClick={() => answers.breakWait()}
          >
            跳过这一步 ›
          </Button>
        )}
      </div>
    </footer>
  )
}

function Left({ wait }: { wait: { since: number; ms: number } }) {
  const left = useSecondsLeft(wait)
  return left > 0 ? `（剩 ${left}s）` : null
}

/** The way for whoever has no microphone. */
function TypedAnswer({ act, voice: { answers, typed } }: { act: string; voice: VoiceQuiz }) {
  return (
    <div className={styles.typed}>
      <TextField
        data-act={`${act}-type`}
        aria-label="打字回答"
        placeholder="说不了话时，把想说的打在这里"
        value={typed}
        onValue={(text) => answers.type(text)}
        onEnter={() => answers.sendTyped()}
      />
      <Button
        look="main"
        data-act={`${act}-type-send`}
        disabled={!typed.trim()}
        onClick={() => answers.sendTyped()}
      >
        就这样回答
      </Button>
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
