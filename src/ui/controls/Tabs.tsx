/*
 * Renders a tab list whose open tab is held by the caller; a click reports the wanted one through
 * `onValue`. Given an `id`, each button gets an id derived from it, by which the `TabPanel` names
 * itself. There is one panel for all tabs, so only the open tab points at it with `aria-controls`.
 */
import type { ComponentProps, ReactNode } from 'react'
import { Counter } from './Badge'
import { cx } from './cx'
import { rove } from './rove'
import { single } from './single'
import { dataAttributesOf, type Choice } from './types'
import { panelId, tabId } from './TabPanel'
import { Word } from './Word'
import styles from './Choices.module.css'

type Tab<T extends string> = Choice<T> & {
  icon?: ReactNode
  /**
   * Zero still renders a `Counter`; only leaving it out drops it.
   */
  count?: number
  /** The count is no call to do something. */
  calm?: boolean
}

type TabsProps<T extends string> = Omit<ComponentProps<'div'>, 'onChange'> & {
  /** Ties them to a `TabPanel`. */
  id?: string
  /**
   * Read out as the name of the tab list.
   */
  label: string
  tabs: readonly Tab<T>[]
  value: T
  onValue: (value: T) => void
}

/** Arrow keys only move the focus; Enter or Space opens, because a pane may be heavy. */
export function Tabs<T extends string>({
  label,
  tabs,
  id,
  value,
  onValue,
  className,
  ...rest
}: TabsProps<T>) {
  // The tab that the Tab key reaches. If `value` matches none, the first stands in, though it
  // isn't marked as selected.
  const chosen = tabs.some((tab) => tab.value === value) ? value : tabs[0]?.value
  return (
    <div
      {...rest}
      id={id}
      role="tablist"
      aria-label={label}
      className={cx(styles.tabs, className)}
      onKeyDown={rove}
    >
      {tabs.map((tab) => (
        <button
          key={tab.value}
          {...dataAttributesOf(tab)}
          type="button"
          role="tab"
          id={id && tabId(id, tab.value)}
          aria-controls={id && tab.value === value ? panelId(id) : undefined}
          aria-selected={tab.value === value}
          tabIndex={tab.value === chosen ? 0 : -1}
          title={tab.title}
          disabled={tab.disabled}
          className={styles.tab}
          onClick={single(() => onValue(tab.value))}
        >
          {tab.icon}
          <Word>{tab.label}</Word>
          {tab.count !== undefined && <Counter n={tab.count} calm={tab.calm} />}
        </button>
      ))}
    </div>
  )
}
