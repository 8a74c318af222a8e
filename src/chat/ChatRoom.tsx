/*
 * Puts the main conversation together: messages in the middle, things to ask at the side, and the
 * notice, call stage and input bar at the foot. Text marked in `ChatPanel` goes up to `ChatRoom`,
 * which hands it down to the bar as a numbered `prefill`. The bar itself is wired to the chat
 * store and to the voice objects, so draft and photos live there and not in these components.
 */
import { useState } from 'react'
import { useStore } from 'zustand'
import { CallStage } from './CallStage'
import { ChatInputBar, type HandedText } from './ChatInputBar'
import { ChatPanel } from './ChatPanel'
import {
  attachChatImages,
  clearChat,
  mainSpeaker,
  noteHanded,
  removeAttachment,
  sendTypedMessage,
  stopMainOutput,
  useMainChat,
  writeDraft,
} from './mainChat'
import { useMainUnread } from './mainStorage'
import { mainVoice, sendImagesOnly } from './mainVoice'
import { Note } from '../ui/controls/Note'
import { QuickAsks } from './QuickAsks'
import { ClearTalk, TalkRoom, talkSide } from './TalkRoom'
import { MAIN_CHAT_KEY, useVoiceLocked } from '../conversation/sessions'

/**
 * Made once for the module, so the side's state doesn't belong to one mounted room, and `setState`
 * can close it from a plain callback.
 */
const useSide = talkSide()

/** The conversation with the tutor, with things to ask beside it. */
export function ChatRoom() {
  const unread = useMainUnread(({ problem }) => problem)
  const [prefill, setPrefill] = useState<HandedText>()
  return (
    <TalkRoom
      data-act="chat-quickask"
      name="chat"
      prefix="cta"
      title="对话"
      tip="疑惑也好困惑也罢，不吐不快！"
      useSide={useSide}
      side={<QuickAsks onClose={() => useSide.setState({ open: false })} />}
      expandTitle="展开试试这样问"
      tools={<ClearTalk data-act="chat-clear" onClear={clearChat} />}
      foot={
        <>
          {unread && <Note data-act="chat-unread">{unread}</Note>}
          <CallStage />
          <MainInputBar prefill={prefill} />
        </>
      }
    >
      <ChatPanel
        onSelAsk={(text) => {
          noteHanded(text)
          // The number tells the box that a text is new, even when the words are the same. It
          // starts at 1, since the box passes over 0: the first selection gives 1, the next 2.
          setPrefill((before) => ({ text, seq: (before?.seq ?? 0) + 1, adds: true }))
        }}
      />
    </TalkRoom>
  )
}

/**
 * A component of its own so that a typed letter or a tick of the recording time redraws the bar
 * and not the whole room with its messages.
 */
function MainInputBar({ prefill }: { prefill?: HandedText }) {
  const busy = useMainChat((state) => state.busy || state.sending)
  const attachments = useMainChat((state) => state.attachments)
  // `textInCall` is left out, so a call makes the box read-only and takes the send button away;
  // photos then go through `onSendImage`.
  return (
    <ChatInputBar
      actBase="chat"
      busy={busy}
      onSend={(text) => void sendTypedMessage(text)}
      onStop={stopMainOutput}
      prefill={prefill}
      text={useMainChat((state) => state.draft)}
      onText={writeDraft}
      attachments={attachments}
      onAttachImages={attachChatImages}
      onRemoveAttachment={removeAttachment}
      onMicToggle={() => void mainVoice.toggleMic()}
      micOpening={useStore(mainVoice.recorder.state, ({ opening }) => opening)}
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
