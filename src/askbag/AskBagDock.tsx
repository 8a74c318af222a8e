/*
 * Shows a tutor panel for one bag record and keeps its conversation through usePageChat. Quick
 * asks go straight into the chat and are offered while it has no messages. Text selected inside
 * the panel takes a longer way: it goes out through onAsk, and AskBagPage hands it back as a
 * prefill for the drawer.
 */
import { useCallback, useRef } from 'react'
import { PageQaDrawer, type PageQaDrawerProps } from '../ask/PageQaDrawer'
import { talkOf, usePageChat } from '../ask/usePageChat'
import { SelectionBar, useTextSelection } from '../selection/SelectionBar'
import { Chip, Chips } from '../ui/controls/Chip'
import { single } from '../ui/controls/single'
import { DockPanel } from '../ui/floating/DockPanel'
import { useEscape } from '../ui/layers/useEscape'
import styles from './AskBagPage.module.css'
import { bagMaterial } from './material'
import type { BagRecord } from './record'

export type Prefill = NonNullable<PageQaDrawerProps['prefill']>

/**
 * Together with the record's id this picks the session in usePageChat. The drawer's block and
 * voiceKey use it too, so all three must keep the same value.
 */
const BLOCK = 'content'

/**
 * The chip shows the label, but the text is what gets asked. Labels are also the React keys, so
 * they must differ.
 */
const ASKBAG_QUICK_ASKS = [
  {
    label: '把袋里的疑问挨个讲一遍',
    text: '把袋子里这些疑问挨个讲一遍：每个先用一句话说清我卡在哪，再给最小的一个例子，讲完问我听懂了没',
  },
  {
    label: '归拢一下：哪些是同一个知识点',
    text: '帮我归拢一下：这些疑问里哪些其实是同一个知识点没搞懂？按知识点分组，指出我最该先补哪一组',
  },
  {
    label: '就这些疑问出一套题考考我',
    text: '就袋子里这些疑问出一套题考考我（美观易用、功能丰富、覆盖大部分疑问点、能多次作答）',
  },
]

type AskBagDockProps = {
  record: BagRecord
  prefill?: Prefill
  onAsk: (text: string) => void
  onClose: () => void
}

/** The tutor beside the bag, who knows its open questions. */
export function AskBagDock({ record, prefill, onAsk, onClose }: AskBagDockProps) {
  const { id } = record
  const body = useRef<HTMLDivElement>(null)
  const selected = useTextSelection(body)
  useEscape(onClose, 'modal')
  // usePageChat memoises the displayed material on this function. Without useCallback it would be
  // rebuilt on each redraw, also while a reply streams in.
  const materialFor = useCallback((question?: string) => bagMaterial(record, question), [record])
  const chat = usePageChat(record, BLOCK, undefined, { materialFor })
  return (
    <DockPanel act="agb-ask" bodyRef={body} onClose={onClose}>
      {!chat.messages.length && (
        <Chips className={styles.quick}>
          {ASKBAG_QUICK_ASKS.map(({ label, text }) => (
            <Chip key={label} data-act="agb-quick" title={text} onClick={single(() => chat.ask(text))}>
              {label}
            </Chip>
          ))}
        </Chips>
      )}
      <PageQaDrawer
        {...talkOf(chat)}
        block={BLOCK}
        hideHeader
        voiceKey={`kb:${id}::${BLOCK}`}
        prefill={prefill}
      />
      <SelectionBar
        target={selected.target}
        bag={{ subject: '', source: '疑问袋' }}
        onAsk={(text) => {
          onAsk(text)
          selected.clear()
        }}
        onClose={selected.clear}
      />
    </DockPanel>
  )
}
