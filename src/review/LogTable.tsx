import type { ComponentProps, ReactNode } from 'react'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Problem } from '../ui/controls/Note'
import { Pager } from '../ui/controls/Pager'
import { usePages } from '../ui/controls/pages'
import { Table } from '../ui/controls/Table'
import styles from './tables.module.css'

const PAGE_SIZE = 20

type Filter = Readonly<Record<string, string>>

type LogTableProps<Row> = Pick<ComponentProps<typeof Table>, 'label' | 'columns'> & {
  /** Begins the marks of its parts. */
  prefix: string
  rows: readonly Row[]
  /** What the rows were chosen by; another one starts at the first page. */
  filter: Filter
  loading: boolean
  /** Why they are still loading. */
  problem?: string
  /** What to say when there is no row. */
  empty: string
  children: (row: Row) => ReactNode
}

/** The rows of a log, page by page. */
export function LogTable<Row>(props: LogTableProps<Row>) {
  const { prefix, label, columns, rows, filter, loading, problem, empty, children } = props
  const { shown, pager } = usePages(rows, PAGE_SIZE, JSON.stringify(filter))
  if (rows.length === 0) {
    if (loading) return problem && <Problem data-act={`${prefix}-unread`}>{problem}</Problem>
    return <Empty data-act={`${prefix}-empty`} art={null} title={empty} />
  }
  return (
    <>
      <div data-act={`${prefix}-list`} className={styles.list}>
        <Table label={label} data-act={`${prefix}-table`} columns={columns}>
          {shown.map(children)}
        </Table>
      </div>
      <Pager prefix={prefix} {...pager} />
    </>
  )
}

type ClearFilterProps = { prefix: string; filter: Filter; title: string; onClear: () => void }

export const ClearFilter = ({ prefix, filter, title, onClear }: ClearFilterProps) =>
  Object.values(filter).some(Boolean) && (
    <Button size="s" look="plain" data-act={`${prefix}-reset`} title={title} onClick={onClear}>
      清除筛选
    </Button>
  )
