/*
 * Draws the main chat as a scrolling log and lets the pupil ask about marked text. The stored
 * messages are clipped to what may be shown, and `useDrawn` then releases that part in steps,
 * counted from the newest. Following the end and selecting text both work on the same scrolling
 * element through `list`.
 */
import { LIVE_CALL } from './barTexts'
import { startTransition, useEffect, useState } from 'react'
import { SelectionBar, useTextSelection } from '../selection/SelectionBar'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import styles from './ChatPanel.module.css'
import { ChatRow } from './ChatRow'
import { useMainMessages } from './mainMessages'
import { WELCOME_MESSAGE } from '../conversation/messages'
import { CHAT_HISTORY_DAYS, clipForDisplay } from './recentDays'
import { useFollowEnd } from './useFollowEnd'

/**
 * Both the size of the first drawing and of each later step.
 */
const AT_ONCE = 8

/** How many messages are drawn: what is in view at once, older ones little by little behind it. */
function useDrawn(count: number): number {
  const [drawn, setDrawn] = useState(AT_ONCE)
  useEffect(() => {
    // With 20 messages the count goes 8, 16, 24 and stops; `slice(-24)` of 20 simply gives them
    // all. It never goes back down while the panel is mounted.
    if (drawn >= count) return
    // A transition lets typing and other urgent updates go ahead of drawing old rows.
    const timer = setTimeout(() => startTransition(() => setDrawn(drawn + AT_ONCE)), 30)
    return () => clearTimeout(timer)
  }, [drawn, count])
  return drawn
}

/** The main chat's messages, the newest in view; `onSelAsk` gets text that the pupil marked to ask about it. */
export function ChatPanel({ onSelAsk }: { onSelAsk: (text: string) => void }) {
  const all = useMainMessages()
  const { messages, hidden } = clipForDisplay(all)
  const drawn = useDrawn(messages.length)
  // Taken from the unclipped list, like the input of `useFollowEnd`, so clipping has no say in
  // what counts as the newest.
  const last = all.at(-1)
  // The invitation to speak shows only while the welcome is the last message, and goes as soon as
  // another follows it.
  const fresh = last?.id === WELCOME_MESSAGE.id
  const { list, away, toEnd, onScroll } = useFollowEnd(all)
  const { target, clear } = useTextSelection(list)
  return (
    <div className={styles.panel}>
      <div ref={list} tabIndex={-1} className={styles.scroll} onScroll={onScroll}>
        <div role="log" aria-label="对话" className={styles.messages}>
          {hidden > 0 && drawn >= messages.length && (
            <p className={styles.older}>
              上面还有 {hidden} 条（太长，只画最近 {messages.length} 条；超过 {CHAT_HISTORY_DAYS}{' '}
              天的内容会自动清理）
            </p>
          )}
          {messages.slice(-drawn).map((message) => (
            <ChatRow key={message.id} message={message} />
          ))}
          {fresh && (
            <Empty
              title="不想打字，就直接跟我说"
              text={`点下面的「${LIVE_CALL}」，像打电话一样聊。`}
              className={styles.fresh}
            />
          )}
        </div>
      </div>
      {away && (
        <Button size="s" data-act="chat-jump-latest" className={styles.jump} onClick={toEnd}>
          ↓ 回到最新
        </Button>
      )}
      <SelectionBar target={target} bag={{ subject: '', source: '对话' }} onAsk={onSelAsk} onClose={clear} />
    </div>
  )
}
