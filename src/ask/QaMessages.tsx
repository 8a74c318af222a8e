/*
 * Draws the conversation about a page as a scrolling log with a button back to its end. QaMessages
 * puts the questions that still wait behind the messages and turns the ids of the spoken and the
 * continued reply into a yes or no for every row. Message then draws one bubble, and does so again
 * only when its message or one of those two answers changes. Speaking and continuing aren't kept
 * here: they go out through the handlers and come back as new props.
 */
import { BUTTONS } from '../../common/names'
import { memo, useMemo } from 'react'
import { Bubble, MessagePhotos, MessageText, needsWidth, SpeakButton } from '../chat/Bubble'
import { THINKING_TEXT, VOICE_PENDING_TEXT, type ChatMessage } from '../conversation/messages'
import { useFollowEnd } from '../chat/useFollowEnd'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Sprout } from '../ui/controls/Sprout'
import styles from './QaMessages.module.css'

/**
 * Without `onContinue` a reply that was cut off is shown as it is, with no button to go on.
 */
type Actions = {
  onSpeak: (message: ChatMessage) => void
  onContinue?: (message: ChatMessage) => void
}

type QaMessagesProps = Actions & {
  messages: readonly ChatMessage[]
  /** Comes after the running answer. */
  waiting?: readonly ChatMessage[]
  /** The failure that stands below the list with its button; it needn't be said twice. */
  failed: string | undefined
  /**
   * Decides only whether the hint stands in an empty list.
   */
  askable: boolean
  /** Something said in a call is being turned into text. */
  recognizing: boolean
  speakingId: string | null
  continuingId: string | undefined
}

/**
 * One array for all renders: a fresh `[]` as the default would make the useMemo below start over
 * each time.
 */
const NONE: readonly ChatMessage[] = []

export function QaMessages(props: QaMessagesProps) {
  const {
    waiting = NONE,
    failed,
    askable,
    recognizing,
    speakingId,
    continuingId,
    onSpeak,
    onContinue,
  } = props
  const all = useMemo(() => [...props.messages, ...waiting], [props.messages, waiting])
  // Only the last entry is looked at, and only an exact match is left out. While a question waits,
  // the last one is its empty placeholder, so the failed reply stays in the list.
  const messages = failed && all.at(-1)?.text === failed ? all.slice(0, -1) : all
  // `recognizing` goes in separately because its two bubbles aren't in `all`.
  const { list, away, toEnd, onScroll } = useFollowEnd(all, { slack: 12, more: recognizing })
  const empty = !messages.length && !recognizing
  return (
    <div className={styles.frame}>
      <div ref={list} data-act="kb-msgs" className={styles.scroll} onScroll={onScroll}>
        <div role="log" aria-label="对话" className={styles.list}>
          {empty && askable && (
            <Empty
              art={<Sprout size={92} />}
              title="这一页哪里不明白？"
              text={`打字或开口问我都行。也可以选中左边的一句话，再点「${BUTTONS.ask}」。`}
              className={styles.empty}
            />
          )}
          {messages.map((message) => (
            <Message
              key={message.id}
              message={message}
              speaking={speakingId === message.id}
              continuing={continuingId === message.id}
              onSpeak={onSpeak}
              onContinue={onContinue}
            />
          ))}
          {recognizing && (
            <>
              <Bubble role="user" data-act="kb-asr-pending">
                {VOICE_PENDING_TEXT}
              </Bubble>
              <Bubble role="ai" data-act="kb-think-pending">
                {THINKING_TEXT}
              </Bubble>
            </>
          )}
        </div>
      </div>
      {away && (
        <Button size="s" data-act="kb-jump-latest" className={styles.jump} onClick={toEnd}>
          ↓ 回到最新
        </Button>
      )}
    </div>
  )
}

type MessageProps = Actions & { message: ChatMessage; speaking: boolean; continuing: boolean }

const Message = memo(function Message(props: MessageProps) {
  const { message, speaking, continuing, onSpeak, onContinue } = props
  const { role, text, pending, writing, truncated, interrupted } = message
  if (role === 'user') {
    return (
      <Bubble role="user">
        <MessagePhotos
          message={message}
          name="提问图片"
          title="点击放大查看（可滚轮缩放、拖动平移）"
          act="kb-msg-images"
        />
        {text && <MessageText message={message} />}
      </Bubble>
    )
  }
  const wide = needsWidth(message)
  // The tools need finished text. A continued reply is `writing` too, yet keeps them, so that its
  // button can tell that it goes on; it is disabled meanwhile against a second press.
  return (
    <Bubble role="ai" wide={wide} data-rich={wide ? '1' : '0'} speaking={speaking} interrupted={interrupted}>
      <MessageText message={message} />
      {text && !pending && !(writing && !continuing) && (
        <div className={styles.tools}>
          <SpeakButton data-act="kb-speak" speaking={speaking} onClick={() => onSpeak(message)} />
          {(truncated || continuing) && onContinue && (
            <Button size="s" data-act="kb-continue" disabled={continuing} onClick={() => onContinue(message)}>
              {continuing ? '继续生成中…' : `↻ ${BUTTONS.continue}`}
            </Button>
          )}
        </div>
      )}
    </Bubble>
  )
}, sameMessage)

/** The handlers read what is current when they are called, so a new one draws nothing anew. */
function sameMessage(before: MessageProps, now: MessageProps): boolean {
  // Messages are compared by identity, so a change must arrive as a new object; one altered in
  // place would stay as it was drawn. When the reading moves from one reply to another, just those
  // two rows are drawn again.
  return (
    before.message === now.message && before.speaking === now.speaking && before.continuing === now.continuing
  )
}
