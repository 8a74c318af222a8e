import { useState } from 'react'
import { create, useStore } from 'zustand'
import { ConfirmButton } from '../ui/controls/ConfirmButton'
import { SplitPane } from '../ui/controls/SplitPane'
import { CallStage } from './CallStage'
import { ChatInputBar, type HandedText } from './ChatInputBar'
import { ChatPanel } from './ChatPanel'
import styles from './ChatRoom.module.css'
import {
  attachChatImages,
  clearChat,
  mainSpeaker,
  removeAttachment,
  sendTypedMessage,
  stopMainOutput,
  useMainChat,
} from './mainChat'
import { mainVoice, sendImagesOnly } from './mainVoice'
import { QuickAsks } from './QuickAsks'
import { MAIN_CHAT_KEY, useVoiceLocked } from '../conversation/sessions'

/** Stays as the pupil left it while he is in another room. */
const useSide = create(() => ({ width: 28, open: true }))

/** The conversation with the tutor, with things to ask beside it. */
export function ChatRoom() {
  const { width, open } = useSide()
  const [prefill, setPrefill] = useState<HandedText>()
  const setOpen = (open: boolean) => useSide.setState({ open })
  return (
    <SplitPane
      data-act="chat-quickask"
      data-w={Math.round(width)}
      data-side={open ? '1' : '0'}
      side={<QuickAsks onClose={() => setOpen(false)} />}
      value={width}
      onValue={(width) => useSide.setState({ width })}
      open={open}
      onOpen={setOpen}
      grip={{ 'data-act': 'cta-grip' }}
      expand={{ 'data-act': 'cta-side-expand', title: '展开试试这样问' }}
      className={styles.room}
    >
      <section data-act="cta-main" className={styles.talk}>
        <header data-act="chat-head" className={styles.head}>
          <h1 data-act="chat-title">对话</h1>
          <span data-act="chat-tip" className={styles.tip}>
            疑惑也好困惑也罢，不吐不快！
          </span>
          <ConfirmButton
            look="plain"
            size="s"
            data-act="chat-clear"
            title="清空这一栏的对话（存档一起清掉）"
            ask="确定清空？"
            askTitle="再点一次就清空（3 秒内有效）"
            waits={3200}
            onConfirm={clearChat}
          >
            清空
          </ConfirmButton>
        </header>
        <ChatPanel onSelAsk={(text) => setPrefill((before) => ({ text, seq: (before?.seq ?? 0) + 1 }))} />
        <div className={styles.foot}>
          <CallStage />
          <MainInputBar prefill={prefill} />
        </div>
      </section>
    </SplitPane>
  )
}

function MainInputBar({ prefill }: { prefill?: HandedText }) {
  const busy = useMainChat((state) => state.busy || state.sending)
  const attachments = useMainChat((state) => state.attachments)
  return (
    <ChatInputBar
      actBase="chat"
      busy={busy}
      onSend={(text) => void sendTypedMessage(text)}
      onStop={stopMainOutput}
      prefill={prefill}
      initialText={useMainChat.getState().draft}
      onText={(draft) => useMainChat.setState({ draft })}
      attachments={attachments}
      onAttachImages={attachChatImages}
      onRemoveAttachment={removeAttachment}
      onMicToggle={() => void mainVoice.toggleMic()}
      recording={useStore(mainVoice.recorder.state, ({ recording }) => recording)}
      elapsed={useStore(mainVoice.recorder.state, ({ elapsed }) => elapsed)}
      speaking={useStore(mainSpeaker.state, ({ speakingId }) => !!speakingId)}
      onCallToggle={() => void mainVoice.toggleCall()}
      calling={useStore(mainVoice.call.state, ({ phase }) => phase !== 'off')}
      callSleeping={useStore(mainVoice.call.sleep.state, ({ sleeping }) => sleeping)}
      userSpeaking={useStore(mainVoice.call.vad.state, ({ userSpeaking }) => userSpeaking)}
      onSendImage={() => void sendImagesOnly()}
      voiceLocked={useVoiceLocked(MAIN_CHAT_KEY)}
    />
  )
}
