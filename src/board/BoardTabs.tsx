import type { Assignment } from '../../common/records/assignment'
import { knownCode, type BoardTab } from '../assignment/features'
import { Tabs } from '../ui/controls/Tabs'
import type { TabKey } from '../pane/boardHost'
import { useWrongItems } from '../wrongbook/items'
import styles from './Board.module.css'

/** The label with its emphasised character, where it still has one. */
function labelOf({ label, em }: BoardTab) {
  const at = em ? label.indexOf(em) : -1
  if (!em || at < 0) return label
  return (
    <span>
      {label.slice(0, at)}
      <em className={styles.em}>{em}</em>
      {label.slice(at + em.length)}
    </span>
  )
}

type BoardTabsProps = {
  id: string
  assignment: Assignment
  tabs: readonly BoardTab[]
  value: TabKey
  onValue: (tab: TabKey) => void
}

/** The course of the homework from left to right. */
export function BoardTabs({ id, assignment, tabs, value, onValue }: BoardTabsProps) {
  const wrongItems = useWrongItems(assignment)
  const errors = knownCode(assignment.type) === 'copy' ? (assignment.copyErrors?.length ?? 0) : 0
  const count = errors + wrongItems.length
  // What he has mastered is no call to do anything more.
  const mastered = errors === 0 && wrongItems.every(({ state }) => state !== 'open')
  return (
    <Tabs
      id={id}
      label="这份作业的步骤"
      className={styles.tabs}
      value={value}
      onValue={onValue}
      tabs={tabs.map((tab) => ({
        value: tab.key,
        label: labelOf(tab),
        'data-act': `board-tab-${tab.key}`,
        ...(tab.key === 'weak' && { count, calm: mastered }),
      }))}
    />
  )
}
