/*
 * Shows the stored conversation of one day beside a list of days grouped by month. The chosen day
 * is the central state: it starts from the prop, changes by a click in the list or by a request
 * over the bridge, and each change calls for a new reading of messages. The messages become
 * bubbles, and a picture or rich block in a bubble can be handed up to the page, which opens it in
 * a full-screen viewer. Nothing here writes a record.
 */
import { X } from 'lucide-react'
import { useEffect, useState } from 'react'
import type { HistoryAPI } from '../../common/bridge/tables'
import type { DateIndexEntry } from '../../common/records/assignment'
import { dayLabel, relativeDayLabel } from '../../common/time/labels'
import type { ChatMessage } from '../conversation/messages'
import { Picture } from '../images/Picture'
import { imageUrl } from '../images/references'
import { RichReply } from '../rich/RichReply'
import { Badge } from '../ui/controls/Badge'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Empty } from '../ui/controls/Empty'
import { FullscreenSign } from '../ui/controls/FullscreenSign'
import { Busy } from '../ui/controls/Spinner'
import { useReading } from '../window/keepReading'
import { ContentViewer } from '../viewer/ContentViewer'
import type { ViewerTarget } from '../viewer/target'
import { groupDatesByMonth, toHistoryBubbles, type HistoryBubble } from './history'
import styles from './HistoryWindowPage.module.css'

/** A look back at past conversations, in a window that can change nothing. */
export function HistoryWindowPage({ initialDate }: { initialDate: string }) {
  const api = window.historyAPI as HistoryAPI | undefined
  const [day, setDay] = useState(initialDate)
  const [viewer, setViewer] = useState<ViewerTarget | null>(null)
  // Both an absent bridge and a reading still under way give an empty list, so the code below need
  // not tell them apart.
  const { value: dates = [] } = useReading('历史日期', async () => (await api?.loadDates()) ?? [])
  // The result carries the day it was read for, because the chosen day can change while a reading
  // is under way.
  const { value: loaded, problem } = useReading(
    '这一天的记录',
    async () => ({ day, messages: (await api?.loadConversation(day))?.messages ?? [] }),
    { shown: !!api, about: day },
  )
  // The bridge can send the window to another day while it is open. An empty date is ignored, and
  // an open viewer is closed because its content belongs to the day being left. What onGoto
  // returns serves as the effect's cleanup.
  useEffect(
    () =>
      api?.onGoto((date) => {
        if (!date) return
        setDay(date)
        setViewer(null)
      }),
    [api],
  )

  // Messages of another day count as not loaded. If 2026-11-20 is picked while the loaded value is
  // still that of 2026-11-02, this is undefined and the page shows that it is busy, not the wrong
  // conversation.
  const here = loaded?.day === day ? loaded.messages : undefined
  const listed = dates.some(({ date }) => date === day)
  // A day missing from the index still gets an entry, put first in the list, so that the current
  // day can be seen and marked. Its count is 0 until the messages arrive, which hides the number,
  // and its empty title makes the tooltip fall back to the day's label.
  const shown = { date: day, title: '', messageCount: here?.length ?? 0, updatedAt: 0 }
  return (
    <div className={styles.page}>
      <header className={styles.head}>
        <h1>📖 历史回看</h1>
        <Badge>只读</Badge>
        <span>{relativeDayLabel(day)}</span>
        <Button
          look="plain"
          icon={<X />}
          data-act="history-close"
          title="关闭回看窗口"
          onClick={() => api?.close()}
        >
          关闭
        </Button>
      </header>
      <Days dates={listed ? dates : [shown, ...dates]} day={day} onPick={setDay} />
      <main className={styles.main}>
        <p className={styles.ribbon}>
          这里是回看，<b>不能在这里继续对话</b>。想接着聊，回到主界面选中这一天即可。
        </p>
        <Conversation messages={here} problem={problem} onView={setViewer} />
      </main>
      {viewer && <ContentViewer target={viewer} onClose={() => setViewer(null)} />}
    </div>
  )
}

type DaysProps = { dates: DateIndexEntry[]; day: string; onPick: (day: string) => void }

/**
 * The page passes at least one entry, so the notice about no records appears when no entry has a
 * well-formed date, as with an empty initial date. Labels can serve as keys because the grouping
 * makes one group for each label.
 */
function Days({ dates, day, onPick }: DaysProps) {
  const groups = groupDatesByMonth(dates)
  return (
    <nav aria-label="历史日期" className={styles.days}>
      {groups.length === 0 && <p>还没有其它记录</p>}
      {groups.map(({ label, items }) => (
        <section key={label}>
          <h2>{label}</h2>
          {items.map(({ date, title, messageCount }) => (
            <button
              key={date}
              type="button"
              data-act="history-date"
              data-date={date}
              title={title || dayLabel(date)}
              aria-current={date === day || undefined}
              onClick={() => onPick(date)}
            >
              <span>{relativeDayLabel(date)}</span>
              {messageCount > 0 && <span>{messageCount} 条</span>}
            </button>
          ))}
        </section>
      ))}
    </nav>
  )
}

type OnView = (target: ViewerTarget) => void

type ConversationProps = { messages: ChatMessage[] | undefined; problem: string; onView: OnView }

/**
 * Undefined messages mean not loaded, which shows the problem if there is one and the spinner
 * otherwise. An empty array means loaded, and so does one whose messages all lack text and
 * pictures; both end in the empty notice. A problem is not shown once messages are there.
 */
function Conversation({ messages, problem, onView }: ConversationProps) {
  if (!messages) return problem ? <p role="alert">{problem}</p> : <Busy>正在读取…</Busy>
  const bubbles = toHistoryBubbles(messages)
  if (bubbles.length === 0) return <Empty data-empty="1" title="这一天没有留下对话记录。" />
  return bubbles.map((bubble) => <Bubble key={bubble.id} {...bubble} onView={onView} />)
}

/**
 * The handler is split off so that the rest is plain bubble data. Pictures and rich blocks both go
 * through onView; a geogebra target is built without the file name that the other kinds carry.
 */
function Bubble({ onView, ...bubble }: HistoryBubble & { onView: OnView }) {
  const { role, text, images, spoken, interrupted, hasDeep, rich } = bubble
  return (
    <article
      className={cx(styles.bubble, styles[role], rich && styles.rich, interrupted && styles.interrupted)}
    >
      {spoken && <Badge>语音</Badge>}
      {images.map((image, index) => {
        // The number is added when there are several pictures: the first of three is opened as
        // 题目截图 1/3, a single one without a number.
        const alt = images.length > 1 ? `题目截图 ${index + 1}/${images.length}` : '题目截图'
        return (
          <button
            key={image}
            type="button"
            title="点击全屏查看（可滚轮缩放、拖动平移）"
            className={styles.picture}
            onClick={() => onView({ kind: 'image', src: imageUrl(image), alt })}
          >
            <Picture name={image} alt="题目截图" />
            <span>
              <FullscreenSign />
              点击全屏查看
            </span>
          </button>
        )
      })}
      {text && (
        <RichReply
          text={text}
          onFullscreen={(kind, code, fileBase) =>
            onView(kind === 'geogebra' ? { kind, code } : { kind, code, fileBase })
          }
        />
      )}
      {interrupted && <Badge>被打断，未进对话</Badge>}
      {hasDeep && <Badge>另有深度推理版（回主界面可切）</Badge>}
    </article>
  )
}
