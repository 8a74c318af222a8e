/*
 * Draws one message with its photos, text, warnings and, for tutor replies, the buttons below it.
 * `ChatRow` decides whether buttons make sense at all, and `Tools` decides which of them, from the
 * versions the message holds and the state it is in. The buttons keep nothing themselves: they
 * call the chat's actions, and the result comes back as a changed message or store state.
 */
import { BUTTONS, SETTING } from '../../common/names'
import { memo } from 'react'
import { useStore } from 'zustand'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { Note } from '../ui/controls/Note'
import { Segmented } from '../ui/controls/Segmented'
import { Bubble, MessagePhotos, MessageText, needsWidth, SpeakButton } from './Bubble'
import styles from './ChatPanel.module.css'
import { continueReply, deepenReply, mainSpeaker, switchVersion, useMainChat } from './mainChat'
import { toggleSpeakMessage } from './mainVoice'
import { isPlaceholderText, isSysMessage, type ChatMessage } from '../conversation/messages'

/** One message of the main chat. A reply that grows draws only its own row anew. */
export const ChatRow = memo(function ChatRow({ message }: { message: ChatMessage }) {
  // `memo` compares the message by reference, so a change must arrive as a new object; one altered
  // in place would not be drawn.
  const { id, role, text, pending, writing, deepText, showDeep, deepCut, looped } = message
  // The selector gives a boolean, so when reading moves to another reply only the rows that start
  // or stop speaking are drawn again.
  const speaking = useStore(mainSpeaker.state, ({ speakingId }) => speakingId === id)
  // Warnings about a repeated or unfinished answer wait for this, so they don't appear in the
  // middle of a reply that still grows.
  const settled = !pending && !writing
  // Notices of a call are nothing to be answered more deeply.
  const said = !isSysMessage(id) && !isPlaceholderText(deepText ?? text)
  // A deep answer can be left for the quick one from its first piece on.
  const tools = role === 'ai' && said && (settled || (writing && !!deepText))
  return (
    <Bubble role={role} wide={needsWidth(message)} speaking={speaking} interrupted={message.interrupted}>
      {message.source === 'voice' && <Badge className={styles.voice}>语音</Badge>}
      <MessagePhotos
        message={message}
        name="题目截图"
        title="点击全屏查看（可滚轮缩放、拖动平移）"
        act="bubble-images"
      />
      <MessageText message={message} />
      {looped && settled && (
        <Note data-act="bubble-looped">
          ⚠ 这条回复写到后面开始<strong>重复同一段话</strong>，已自动截断；上面写好的内容都是有效的。
        </Note>
      )}
      {showDeep && deepCut && settled && (
        <Note data-act="bubble-deep-cut">这份深度回答没有写完，可以再回答一次，或者先看快速版。</Note>
      )}
      {tools && <Tools message={message} speaking={speaking} />}
    </Bubble>
  )
})

function Tools({ message, speaking }: { message: ChatMessage; speaking: boolean }) {
  // A finished quick reply offers the deep answer, and also continuing if it was truncated. Once
  // `deepText` is there the switch takes their place, though a cut deep answer brings the deepen
  // button back. While a deep answer is being written only the switch is left.
  const { id, text, deepText, showDeep, deepCut, writing, interrupted, truncated } = message
  // One id for the whole chat: while any reply is deepened the button is disabled in every row,
  // and only the row with that id shows the progress label.
  const deepeningId = useMainChat((state) => state.deepeningId)
  // Works the same way for continuing, but without a label of its own.
  const continuingId = useMainChat((state) => state.continuingId)
  return (
    <div className={styles.tools}>
      {deepText && (
        <Segmented
          label="切换回答版本"
          size="s"
          value={showDeep ? 'deep' : 'quick'}
          onValue={(version) => switchVersion(message, version === 'deep')}
          choices={[
            { value: 'quick', label: '快速版', title: '查看最初的快速回答' },
            { value: 'deep', label: '深度版', title: '查看深度推理版' },
          ]}
        />
      )}
      {truncated && !deepText && (
        <Button
          size="s"
          title="这条回复撞到了输出上限被截断，接着往下补完"
          disabled={!!continuingId}
          onClick={() => void continueReply(message)}
        >
          ⏩ {BUTTONS.continue}
        </Button>
      )}
      {text && (!deepText || deepCut) && !writing && !interrupted && (
        <Button
          look="plain"
          size="s"
          title={`用设置里的「${SETTING.deepModel}」模型把这个问题完整讲一遍（更慢、更详细）`}
          disabled={!!deepeningId}
          onClick={() => void deepenReply(message)}
        >
          {deepeningId === id ? '深度推理中…' : '🧠 点击此处用深度推理模式再回答一次'}
        </Button>
      )}
      {!writing && (
        <SpeakButton
          speaking={speaking}
          className={styles.speak}
          onClick={() => toggleSpeakMessage(message)}
        />
      )}
    </div>
  )
}
