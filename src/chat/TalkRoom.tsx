import type { ComponentProps, ReactNode } from 'react'
import { create, type StoreApi, type UseBoundStore } from 'zustand'
import { Button } from '../ui/controls/Button'
import { Chip } from '../ui/controls/Chip'
import { ConfirmButton } from '../ui/controls/ConfirmButton'
import { SplitPane } from '../ui/controls/SplitPane'
import type { DataAttributes } from '../ui/controls/types'
import styles from './TalkRoom.module.css'

type Side = { width: number; open: boolean }

/** The column beside a conversation, as it was left when somebody looks into another room. */
export const talkSide = () => create<Side>(() => ({ width: 28, open: true }))

type TalkRoomProps = DataAttributes & {
  /** Begins the marks of the head and of the column. */
  name: string
  prefix: string
  title: string
  /** Stands in the head between the title and its buttons. */
  tip: ReactNode
  tools: ReactNode
  useSide: UseBoundStore<StoreApi<Side>>
  side: ReactNode
  expandTitle: string
  foot: ReactNode
  children: ReactNode
}

/** A room to talk in, with things to ask beside it. */
export function TalkRoom(props: TalkRoomProps) {
  const { name, prefix, title, tip, tools, useSide, side, expandTitle, foot, children, ...rest } = props
  const { width, open } = useSide()
  return (
    <SplitPane
      {...rest}
      data-w={Math.round(width)}
      data-side={open ? '1' : '0'}
      side={side}
      value={width}
      onValue={(width) => useSide.setState({ width })}
      open={open}
      onOpen={(open) => useSide.setState({ open })}
      grip={{ 'data-act': `${prefix}-grip` }}
      expand={{ 'data-act': `${prefix}-side-expand`, title: expandTitle }}
      className={styles.room}
    >
      <section data-act={`${prefix}-main`} className={styles.talk}>
        <header data-act={`${name}-head`} className={styles.head}>
          <h1 data-act={`${name}-title`}>{title}</h1>
          <span data-act={`${name}-tip`} className={styles.tip}>
            {tip}
          </span>
          {tools}
        </header>
        {children}
        <div className={styles.foot}>{foot}</div>
      </section>
    </SplitPane>
  )
}

/** Empties the conversation at the second press. */
export const ClearTalk = ({ onClear, ...rest }: DataAttributes & { onClear: () => void }) => (
  <ConfirmButton
    {...rest}
    look="plain"
    size="s"
    title="清空这一栏的对话（存档一起清掉）"
    ask="确定清空？"
    askTitle="再点一次就清空（3 秒内有效）"
    waits={3200}
    onConfirm={onClear}
  >
    清空
  </ConfirmButton>
)

type AskSideProps = {
  prefix: string
  title: string
  count: number
  onClose: () => void
  /** One section with a heading for each group. */
  children: ReactNode
  foot?: ReactNode
}

/** Questions for whoever doesn't know how to begin. */
export const AskSide = ({ prefix, title, count, onClose, children, foot }: AskSideProps) => (
  <aside data-act={`${prefix}-side`} aria-label={title} className={styles.side}>
    <header className={styles.sideHead}>
      <h2 data-act={`${prefix}-side-title`}>{title}</h2>
      <span data-act={`${prefix}-side-n`} className={styles.count}>
        {count} 条
      </span>
      <Button
        look="plain"
        size="s"
        data-act={`${prefix}-side-collapse`}
        title="收起这一列，把整块留给对话"
        onClick={onClose}
      >
        ⇤ 收起
      </Button>
    </header>
    <div data-act={`${prefix}-side-body`} className={styles.groups}>
      {children}
    </div>
    {foot}
  </aside>
)

/** One of them. */
export const AskChip = (props: Omit<ComponentProps<typeof Chip>, 'className'>) => (
  <Chip {...props} className={styles.offer} />
)
