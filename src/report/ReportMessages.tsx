/*
 * Shows the talk held by reportTalk: the latest messages under headings for their days, a button
 * for earlier ones, and one to jump to the end. The scrolling element is shared by useFollowEnd,
 * which gives the ref, and useTextSelection, which gets it so that selected text can be asked
 * about. A message is drawn by a memoized component, so a change to one needn't draw the others
 * again.
 */
import { BUTTONS } from '../../common/names'
import { Fragment, memo, useState } from 'react'
import { useStore } from 'zustand'
import { dayStr } from '../../common/time/days'
import { relativeDayLabel } from '../../common/time/labels'
import { Bubble, MessageText, SpeakButton } from '../chat/Bubble'
import { useFollowEnd } from '../chat/useFollowEnd'
import type { ChatMessage } from '../conversation/messages'
import { SelectionBar, useTextSelection } from '../selection/SelectionBar'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import styles from './ReportMessages.module.css'
import { reportTalk } from './ReportTalk'

/** Answers hold charts, each a page of its own, so those of earlier visits come only when they are wanted. */
const SHOWN = 10

type ReportMessagesProps = {
  speakingId: string | null
  onSpeak: (message: ChatMessage) => void
  onSelAsk: (text: string) => void
}

/** The questions with their answers, the newest in view. */
export function ReportMessages({ speakingId, onSpeak, onSelAsk }: ReportMessagesProps) {
  const { messages, error, unfinishedId } = useStore(reportTalk.state)
  // Counts messages, so a question and its answer are two. With 25 messages 10 are shown, then 20;
  // the next press makes it 30, slice(-30) gives all 25, and the button goes.
  const [shown, setShown] = useState(SHOWN)
  // A failure can be the last message as well as the error. It is left out when both texts are
  // equal, so 13 messages with such an end become 12; without an error nothing is cut.
  const last = messages.at(-1)
  // The failure stands below with its button.
  const said = error && last?.text === error ? messages.slice(0, -1) : messages
  const { list, away, toEnd, onScroll } = useFollowEnd(messages)
  const { target, clear } = useTextSelection(list)
  // The third argument of map is the cut list itself, from which the message before is taken. For
  // the first one shown that is index -1, hence undefined, even if older messages exist.
  return (
    <div className={styles.frame}>
      <div ref={list} data-act="report-msgs" tabIndex={-1} className={styles.scroll} onScroll={onScroll}>
        <div role="log" aria-label="学情分析" className={styles.list}>
          {said.length > shown && (
            <Button
              look="plain"
              size="s"
              data-act="report-older"
              className={styles.older}
              onClick={() => setShown(shown + SHOWN)}
            >
              显示更早的问答
            </Button>
          )}
          {said.slice(-shown).map((message, at, { [at - 1]: before }) => (
            <Fragment key={message.id}>
              <Day of={message} after={before} />
              <Message
                message={message}
                speaking={speakingId === message.id}
                unfinished={unfinishedId === message.id}
                onSpeak={onSpeak}
              />
            </Fragment>
          ))}
        </div>
      </div>
      {away && (
        <Button size="s" data-act="report-jump-latest" className={styles.jump} onClick={toEnd}>
          ↓ 回到最新
        </Button>
      )}
      <SelectionBar
        target={target}
        bag={{ subject: '', source: '学情分析' }}
        onAsk={onSelAsk}
        onClose={clear}
      />
    </div>
  )
}

/** What an answer of another day calls 今天 isn't today. */
function Day({ of, after }: { of: ChatMessage; after: ChatMessage | undefined }) {
  // Compared by day and not by time: of three messages from one day, the second and third get no
  // heading.
  const day = dayStr(of.at)
  if (day === dayStr(after?.at)) return null
  return (
    <h4 data-act="report-day" className={styles.day}>
      {relativeDayLabel(day)}
    </h4>
  )
}

type MessageProps = Pick<ReportMessagesProps, 'onSpeak'> & {
  message: ChatMessage
  speaking: boolean
  /**
   * Whether reportTalk names this message as the one that can be gone on with.
   */
  unfinished: boolean
}

/**
 * Messages are compared by identity, so a text that grows is drawn anew only if the message is a
 * new object. A further prop that changes what is drawn has to be added to the comparison below.
 */
const Message = memo(
  function Message({ message, speaking, unfinished, onSpeak }: MessageProps) {
    const { role, text, pending, writing, interrupted } = message
    // A question is plain text without tools. An answer gets them once it has text and is neither
    // pending nor being written; the button to go on sits among them, so it waits for the same.
    if (role === 'user') return <Bubble role="user">{text}</Bubble>
    return (
      <Bubble role="ai" wide speaking={speaking} interrupted={interrupted}>
        <MessageText message={message} emphasize />
        {text && !pending && !writing && (
          <div className={styles.tools}>
            <SpeakButton data-act="report-speak" speaking={speaking} onClick={() => onSpeak(message)} />
            {unfinished && (
              <Button size="s" data-act="report-go-on" onClick={single(() => void reportTalk.goOn())}>
                ↻ {BUTTONS.continue}
              </Button>
            )}
          </div>
        )}
      </Bubble>
    )
  },
  // The handler reads what is current when it is called, so a new one draws nothing anew.
  (before, now) =>
    before.message === now.message &&
    before.speaking === now.speaking &&
    before.unfinished === now.unfinished,
)
