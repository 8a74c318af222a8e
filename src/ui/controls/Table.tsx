import { useState, type ComponentProps, type KeyboardEvent, type ReactNode } from 'react'
import { followPointer } from '../layers/followPointer'
import { cx } from './cx'
import type { DataAttributes } from './types'
import styles from './Table.module.css'

type Column = DataAttributes & {
  label: string
  /** In pixels. Columns without one share what is left; resizable tables need it everywhere. */
  width?: number
  /** For amounts. */
  end?: boolean
}

type TableProps = ComponentProps<'table'> & {
  /** Read out as the name of the table. */
  label: string
  columns: readonly Column[]
  /** Lets the columns be dragged to another width; the value begins the marks of their grips. */
  resize?: string
  /** Ordinary `tr` elements with their `td`; `data-off` on a cell dims it. */
  children: ReactNode
}

const MIN_WIDTH = 56
const steps: Record<string, number> = { ArrowLeft: -16, ArrowRight: 16 }

/** A table whose columns keep their widths, so that long texts end in an ellipsis; their cells name them whole. */
export function Table({ label, columns, resize, className, children, ...rest }: TableProps) {
  const [changed, setChanged] = useState<Record<number, number>>({})
  const widths = columns.map(({ width }, at) => changed[at] ?? width)
  const total = widths.reduce<number>((sum, width) => sum + (width ?? 0), 0)
  const setWidth = (at: number, width: number) =>
    setChanged((now) => ({ ...now, [at]: Math.max(MIN_WIDTH, Math.round(width)) }))

  const grip = (name: string, at: number) => {
    const width = widths[at] ?? MIN_WIDTH
    return (
      <span
        role="separator"
        tabIndex={0}
        aria-orientation="vertical"
        aria-label={`${name}的列宽`}
        aria-valuenow={width}
        aria-valuemin={MIN_WIDTH}
        title="按住左右拖动，调整这一列宽度"
        data-act={`${resize}-${at}`}
        className={styles.grip}
        onPointerDown={(event) => {
          const head = event.currentTarget.parentElement
          head?.setAttribute('data-resizing', '')
          followPointer(
            event,
            (dx) => setWidth(at, width + dx),
            () => head?.removeAttribute('data-resizing'),
          )
        }}
        onKeyDown={(event: KeyboardEvent) => {
          const step = steps[event.key]
          if (!step) return
          event.preventDefault()
          setWidth(at, width + step)
        }}
      />
    )
  }

  return (
    <div className={cx(styles.scroll, className)}>
      <table
        aria-label={label}
        {...rest}
        className={cx(styles.table, resize && styles.fixed)}
        style={resize ? { width: total } : { minWidth: total }}
      >
        <colgroup>
          {widths.map((width, at) => (
            <col key={at} style={{ width }} />
          ))}
        </colgroup>
        <thead>
          <tr>
            {columns.map(({ label: name, width: _width, end, ...marks }, at) => (
              <th key={name} scope="col" {...marks} className={end ? styles.end : undefined}>
                {name}
                {resize && grip(name, at)}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>{children}</tbody>
      </table>
    </div>
  )
}
