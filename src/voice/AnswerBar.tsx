import { useEffect, useState } from 'react'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { Progress } from '../ui/controls/Progress'
import { single } from '../ui/controls/single'
import { TextField } from '../ui/controls/TextField'
import { getChatSessions } from '../conversation/sessions'
import { voiceHolderLabel } from './hold'
import { LiveCaption } from './LiveCaption'
import type { VoiceQuiz } from './useVoiceQuiz'
import styles from './AnswerBar.module.css'

const SAY = '说一句'
const CONNECT = '📞 接通通话'

/** When a wait for an answer began, by the clock that never goes back, and how long it may last. */
export type AnswerWait = { since: number; ms: number }

type AnswerBarProps = {
  /** Begins every `data-act` name. */
  act: string
  voice: VoiceQuiz
  /** While an answer is waited for. */
  wait?: AnswerWait
  status?: string
  /** An answer may also be typed. */
  typing?: boolean
  /** What else to do without a microphone, where nothing can be typed. */
  otherWay?: string
  skip?: false | { label: string; title: string }
}

/** How a pupil answers a teacher who asks by voice: in a call, by one sentence, or by typing. */
export function AnswerBar({ act, voice, wait, status, typing, otherWay, skip }: AnswerBarProps) {
  const { surface, answers, calling, micOpening, recording, elapsed, speaking } = voice
  const { userSpeaking, heard, notice, voiceLocked } = voice
  const noCall = voiceLocked
    ? `麦克风正被「${voiceHolderLabel(getChatSessions().voiceHolder()?.key)}」用着，你说的话到不了这里。${typing ? '可以打字回答，也可以' : ''}点「${CONNECT}」换到这里来。`
    : notice || `现在没有在通话。可以按「${SAY}」来回答。`
  const other = otherWay ?? (typing && !voiceLocked && '也可以打字。')
  const unheard = wait && !calling && !recording
  return (
    <footer className={styles.foot}>
      <LiveCaption
        call={surface.call}
        inviting={!!wait}
        answer={wait && { heard: !!heard, end: () => void answers.finish() }}
        act="quiz-stream-caption"
      />
      {wait && !calling && (
        <>
          {unheard && (
            <Note>
              {noCall}
              {other && <br />}
              {other}
            </Note>
          )}
          {typing && <TypedAnswer act={act} voice={voice} />}
        </>
      )}
      <div className={styles.bar}>
        <Button
          data-act={`${act}-call`}
          data-on={calling ? '1' : '0'}
          title={calling ? '结束实时通话' : '重新接通实时通话'}
          onClick={single(() => void surface.toggleCall())}
        >
          {calling ? '📞 结束通话' : CONNECT}
        </Button>
        <Button
          look={recording ? 'main' : 'quiet'}
          data-act={`${act}-mic`}
          data-on={recording ? '1' : '0'}
          title={calling ? '通话中不用点，直接说就行' : '点一下开始说，说完再点一次发送'}
          disabled={calling}
          busy={micOpening}
          onClick={single(() => void surface.toggleMic())}
        >
          {micOpening ? '正在打开…' : recording ? `⏹ 停止（${elapsed}s）` : `🎤 ${SAY}`}
        </Button>
        {speaking && (
          <Button data-act={`${act}-stop-speak`} title="别念了" onClick={() => surface.speaker.stop()}>
            ⏹ 停止朗读
          </Button>
        )}
        <span data-act={`${act}-status`} className={styles.status}>
          {/* What is said now reaches nobody, and the note above says why. */}
          {!unheard && (wait && speaking ? '老师正在讲，听完再开口' : status)}
          {wait && !unheard && <Left wait={wait} />}
          {userSpeaking && ' · 听到你在说'}
        </span>
        {skip && (
          <Button
            look="plain"
            data-act={`${act}-skip`}
            title={skip.title}
            disabled={!wait}
            onClick={() => answers.breakWait()}
          >
            {skip.label}
          </Button>
        )}
      </div>
    </footer>
  )
}

/** Whole seconds that are left of a wait. */
function useSecondsLeft({ since, ms }: AnswerWait): number {
  const [now, setNow] = useState(since)
  useEffect(() => {
    const timer = setInterval(() => setNow(performance.now()), 1000)
    return () => clearInterval(timer)
  }, [])
  return Math.max(0, Math.round((since + ms - Math.max(now, since)) / 1000))
}

/** How much time is left for an answer. */
export function AnswerTime({ act, wait }: { act: string; wait: AnswerWait }) {
  const left = useSecondsLeft(wait)
  const total = Math.round(wait.ms / 1000)
  return (
    <div data-act={`${act}-countdown`} data-left={left} data-total={total} className={styles.time}>
      <Progress bare label="还可以说多久" value={(left / Math.max(1, total)) * 100} />
      <span>{left} 秒</span>
    </div>
  )
}

function Left({ wait }: { wait: AnswerWait }) {
  const left = useSecondsLeft(wait)
  return left > 0 ? `（剩 ${left}s）` : null
}

/** What was heard of an answer that isn't over yet. */
export const Hearing = ({ heard }: { heard: string }) =>
  heard && (
    <p data-kind="hearing" className={styles.hearing}>
      {heard}
      <small>（接着说就好，说完停一会儿）</small>
    </p>
  )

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
