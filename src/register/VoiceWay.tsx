import { Mic, PhoneOff } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { useStore } from 'zustand'
import { LiveCaption } from '../voice/LiveCaption'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { TextArea } from '../ui/controls/TextArea'
import { askTakeover } from '../voice/hold'
import { useVoiceSurface } from '../voice/hooks'
import { voiceEditStatus, type VoiceTurn } from '../voice/voiceEdit'
import type { Registration } from './registration'
import styles from './VoiceWay.module.css'

/** The pupil says what the homework is, and the text is written and changed as he says. */
export function VoiceWay({ form, keyType }: { form: Registration; keyType: string }) {
  const { content, tape, lastSaid, notice, writing, error } = useStore(form.state)
  const replies = useRef(0)
  const voice = useVoiceSurface(`recite-ai:register:${keyType}`, {
    busy: writing,
    confirmTakeover: askTakeover,
    onNotice: (text) => form.heard(text),
    onUtterance: (text) =>
      void form.instruct(text, (reply) => voice.surface.speaker.speak(reply, `rv-ai-${++replies.current}`)),
  })
  useEffect(() => () => form.endTalk(), [form])

  const { surface, calling, userSpeaking, asrPending } = voice
  const status = voiceEditStatus({ calling, userSpeaking, asrPending, busy: writing, lastSaid })
  const toggle = () => {
    if (calling) form.endCall()
    else form.beginCall()
    void surface.toggleCall()
  }
  const message = error || notice
  return (
    <div className={styles.halves}>
      <section className={styles.talk}>
        <div
          data-act="rv-right-head"
          data-inline-msg={message}
          data-inline-err={error ? '1' : '0'}
          className={styles.head}
        >
          <Button
            look={calling ? 'quiet' : 'main'}
            size="l"
            wide
            icon={calling ? <PhoneOff aria-hidden size={18} /> : <Mic aria-hidden size={18} />}
            data-act="rv-ai-edit"
            title="开口说要怎么整理，大模型直接改这段作业内容"
            onClick={single(toggle)}
          >
            {calling ? '结束与 AI 对话' : '开启AI对话，生成作业内容'}
          </Button>
          <div className={styles.status}>
            <p data-act="rv-live" data-phase={status.phase} role="status">
              {status.text}
            </p>
            {writing && (
              <Button look="plain" size="s" data-act="rv-write-self" onClick={() => form.endTalk()}>
                不等了，自己写
              </Button>
            )}
          </div>
        </div>
        <LiveCaption stream={surface.call.stream} show={calling} act="rv-stream-caption" />
        <Tape turns={tape} />
      </section>
      <TextArea
        label="作业内容"
        data-act="rv-content"
        spellCheck={false}
        placeholder="说好的内容会写在这里，也可以自己打字。"
        className={styles.content}
        // What is typed while the text is being rewritten would be lost.
        readOnly={writing}
        value={content}
        onValue={(text) => form.setContent(text)}
      />
    </div>
  )
}

function Tape({ turns }: { turns: readonly VoiceTurn[] }) {
  const list = useRef<HTMLDivElement>(null)
  const last = turns.at(-1)?.id
  useEffect(() => {
    if (list.current) list.current.scrollTop = list.current.scrollHeight
  }, [last])
  return (
    <div ref={list} data-act="rv-tape" data-count={turns.length} className={styles.tape}>
      {turns.length === 0 && (
        <p>试试这样说：“背诵沁源春长沙”、“预习第5单元 here and now”、“预习山地回忆，标出陌生字”。</p>
      )}
      {turns.map(({ id, role, text }) => (
        <p key={id} data-role={role}>
          <b>{role === 'me' ? '我说' : 'AI'}：</b>
          {text}
        </p>
      ))}
    </div>
  )
}
