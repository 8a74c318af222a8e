import { Chips } from '../ui/controls/Chip'
import { useMainCallPhase } from './callPhase'
import { sendTypedMessage, useMainChat } from './mainChat'
import { AskChip, AskSide } from './TalkRoom'
import { CHAT_TOPICS } from './topics'

const COUNT = CHAT_TOPICS.reduce((sum, { items }) => sum + items.length, 0)

/** Things to ask for a pupil who doesn't know how to begin. */
export function QuickAsks({ onClose }: { onClose: () => void }) {
  const busy = useMainChat((state) => state.busy || state.sending)
  const calling = useMainCallPhase() !== undefined
  return (
    <AskSide prefix="cta" title="试试这样问" count={COUNT} onClose={onClose}>
      {CHAT_TOPICS.map(({ group, items }) => (
        <section key={group} data-group={group}>
          <h3>{group}</h3>
          <Chips>
            {items.map(([id, label]) => (
              <AskChip
                key={id}
                data-act="chat-quickask-chip"
                data-qid={id}
                data-group={group}
                disabled={busy || calling}
                onClick={() => void sendTypedMessage(label)}
              >
                {label}
              </AskChip>
            ))}
          </Chips>
        </section>
      ))}
    </AskSide>
  )
}
