import { Mic, PhoneOff } from 'lucide-react'
import { useEffect, useRef, type ReactNode } from 'react'
import { useStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { single } from '../ui/controls/single'
import type { DataAttributes } from '../ui/controls/types'
import styles from './EditByVoice.module.css'
import { askTakeover } from './hold'
import { useVoiceSurface } from './hooks'
import { LiveCaption } from './LiveCaption'
import type { SpokenEditing } from './SpokenEditing'
import { voiceEditStatus, type VoiceTurn } from './voiceEdit'

type EditByVoiceProps = {
  editing: SpokenEditing
  voiceKey: string
  /** Begins the marks of the controls. */
  prefix: string
  tapeAct?: string
  /** Of the button that begins and ends the conversation. */
  begin: string
  end: string
  title: string
  /** What stands in the place of the lines before anything is said. */
  hint: ReactNode
  head?: DataAttributes
  /** There is something else that matters more on the screen. */
  quiet?: boolean
  /** The pupil has turned away: nobody listens to him. */
  away?: boolean
  className?: string
}

/** The pupil says how a text shall be, hears the answer, and reads what was said last. */
export function EditByVoice(props: EditByVoiceProps) {
  const { editing, voiceKey, prefix, begin, end, title, hint, head, away = false } = props
  const { tapeAct = `${prefix}-tape`, quiet = false, className } = props
  const { tape, lastSaid, writing } = useStore(editing.state)
  const replies = useRef(0)
  const voice = useVoiceSurface(voiceKey, {
    busy: writing,
    obeys: true,
    confirmTakeover: askTakeover,
    onNotice: (text) => editing.heard(text),
    // What was asked for before he hung up is still carried out.
    onStopOutput: (hangingUp) => {
      if (!hangingUp) editing.stop()
    },
    onUtterance: (text) => {
      const { speaker } = voice.surface
      const answer = (reply: string) => speaker.speak(reply, `${prefix}-ai-${++replies.current}`)
      void editing.instruct(text, answer, !!speaker.asked)
    },
  })
  const { surface, calling, userSpeaking, asrPending } = voice
  useEffect(() => editing.attach(surface), [editing, surface])
  useEffect(
    () => () => {
      editing.end()
      // Words that become text only now would still be carried out.
      surface.update({})
    },
    [editing, surface],
  )
  useEffect(() => {
    if (away) surface.stopAll()
  }, [away, surface])

  const status = voiceEditStatus({ calling, userSpeaking, asrPending, busy: writing, lastSaid })
  const toggle = () => {
    if (calling) editing.endCall()
    else editing.beginCall()
    void surface.toggleCall()
  }
  return (
    <section className={cx(styles.talk, className)}>
      <div {...head} className={styles.head}>
        <Button
          look={calling || quiet ? 'quiet' : 'main'}
          size="l"
          wide
          icon={calling ? <PhoneOff aria-hidden size={18} /> : <Mic aria-hidden size={18} />}
          data-act={`${prefix}-ai-edit`}
          title={title}
          onClick={single(toggle)}
        >
          {calling ? end : begin}
        </Button>
        <div className={styles.status}>
          <p data-act={`${prefix}-live`} data-phase={status.phase} role="status">
            {status.text}
          </p>
          {writing && (
            <Button look="plain" size="s" data-act={`${prefix}-write-self`} onClick={() => editing.end()}>
              不等了，自己写
            </Button>
          )}
        </div>
      </div>
      <LiveCaption call={surface.call} inviting={false} act={`${prefix}-stream-caption`} />
      <Tape act={tapeAct} turns={tape} hint={hint} />
    </section>
  )
}

function Tape({ act, turns, hint }: { act: string; turns: readonly VoiceTurn[]; hint: ReactNode }) {
  const list = useRef<HTMLDivElement>(null)
  const last = turns.at(-1)?.id
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [last])
  return (
    <div ref={list} data-act={act} data-count={turns.length} className={styles.tape}>
      {turns.length === 0 && <p>{hint}</p>}
      {turns.map(({ id, role, text }) => (
        <p key={id} data-role={role}>
          <b>{role === 'me' ? '我说' : 'AI'}：</b>
          {text}
        </p>
      ))}
    </div>
  )
}
