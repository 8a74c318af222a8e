import { Button } from '../ui/controls/Button'
import { Chip, Chips } from '../ui/controls/Chip'
import { sendTypedMessage, useMainChat } from './mainChat'
import { useMainCallPhase } from './callPhase'
import styles from './QuickAsks.module.css'
import { CHAT_TOPICS } from './topics'

const COUNT = CHAT_TOPICS.reduce((sum, { items }) => sum + items.length, 0)

/** Things to ask for a pupil who doesn't know how to begin. */
export function QuickAsks({ onClose }: { onClose: () => void }) {
  const busy = useMainChat((state) => state.busy || state.sending)
  const calling = useMainCallPhase() !== undefined
  return (
    <aside data-act="cta-side" aria-label="试试这样问" className={styles.side}>
      <header className={styles.head}>
        <h2 data-act="cta-side-title">试试这样问</h2>
        <span data-act="cta-side-n" className={styles.count}>
          {COUNT} 条
        </span>
        <Button
          look="plain"
          size="s"
          data-act="cta-side-collapse"
          title="收起这一列，把整块留给对话"
          onClick={onClose}
        >
          ⇤ 收起
        </Button>
      </header>
      <div data-act="cta-side-body" className={styles.body}>
        {CHAT_TOPICS.map(({ group, items }) => (
          <section key={group} data-group={group}>
            <h3>{group}</h3>
            <Chips>
              {items.map(([id, label]) => (
                <Chip
                  key={id}
                  data-act="chat-quickask-chip"
                  data-qid={id}
                  data-group={group}
                  disabled={busy || calling}
                  onClick={() => void sendTypedMessage(label)}
                >
                  {label}
                </Chip>
              ))}
            </Chips>
          </section>
        ))}
      </div>
    </aside>
  )
}
