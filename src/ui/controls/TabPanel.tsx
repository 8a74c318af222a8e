import type { ComponentProps } from 'react'
import { cx } from './cx'
import styles from './Choices.module.css'

/** The ids that tie `Tabs` and their `TabPanel`, both of which are given the same name. */
export const tabId = (tabs: string, value: string) => `${tabs}-tab-${value}`
export const panelId = (tabs: string) => `${tabs}-panel`

type TabPanelProps = ComponentProps<'div'> & {
  /** The `id` of its tabs. */
  tabs: string
  /** The tab that is open. */
  value: string
}

/** What an open tab shows. */
export const TabPanel = ({ tabs, value, className, ...rest }: TabPanelProps) => (
  <div
    role="tabpanel"
    tabIndex={0}
    {...rest}
    id={panelId(tabs)}
    aria-labelledby={tabId(tabs, value)}
    className={cx(styles.panel, className)}
  />
)
