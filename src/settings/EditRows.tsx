import { useEffectEvent, useLayoutEffect, useState, type MouseEvent, type ReactNode } from 'react'
import { IconButton, Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { TextField } from '../ui/controls/TextField'
import type { DataAttributes } from '../ui/controls/types'
import styles from './EditRows.module.css'

type EditRowsProps = {
  /** Begins the marks of the rows and their controls. */
  prefix: string
  rows: readonly { text: string; mark?: DataAttributes; more?: ReactNode }[]
  max: number
  placeholder?: string
  nameOf: (row: number) => string
  onText: (row: number, text: string) => void
  onMove?: (row: number, step: 1 | -1) => void
  onRemove: (row: number) => void
  /** Why the last row can't go. */
  lastStays: string
}

/** Whoever moves an item by key presses again for the same one, which stands in the next row by then. */
function followMoved({ currentTarget: button, detail }: MouseEvent<HTMLElement>, step: 1 | -1) {
  if (detail) return
  const row = button.parentElement
  const next = step > 0 ? row?.nextElementSibling : row?.previousElementSibling
  const again = next?.querySelector<HTMLElement>(`[data-act="${button.dataset.act}"]:enabled`)
  ;(again ?? next?.querySelector('input'))?.focus()
}

/** A short list that is edited in place. Its last row can't be removed. */
export const EditRows = (props: EditRowsProps) => {
  const { prefix, rows, max, placeholder, nameOf, onText, onMove, onRemove, lastStays } = props
  const move = (at: number, step: 1 | -1) => (event: MouseEvent<HTMLElement>) => {
    single(() => onMove?.(at, step))(event)
    followMoved(event, step)
  }
  return rows.map(({ text, mark, more }, at) => (
    <div key={at} {...mark} data-act={`${prefix}-row`} className={styles.row}>
      <span className={styles.number}>{at + 1}</span>
      <TextField
        size="s"
        aria-label={nameOf(at)}
        data-act={`${prefix}-input`}
        maxLength={max}
        placeholder={placeholder}
        value={text}
        onValue={(typed) => onText(at, typed)}
      />
      {more}
      {onMove && (
        <>
          <IconButton
            size="s"
            label="上移"
            data-act={`${prefix}-up`}
            disabled={at === 0}
            onClick={move(at, -1)}
          >
            ↑
          </IconButton>
          <IconButton
            size="s"
            label="下移"
            data-act={`${prefix}-down`}
            disabled={at === rows.length - 1}
            onClick={move(at, 1)}
          >
            ↓
          </IconButton>
        </>
      )}
      <IconButton
        size="s"
        label={rows.length > 1 ? '删除这一项' : lastStays}
        data-act={`${prefix}-del`}
        disabled={rows.length <= 1}
        onClick={single(() => onRemove(at))}
      >
        ✕
      </IconButton>
    </div>
  ))
}

type AddRowProps = {
  prefix: string
  placeholder: string
  max: number
  /** Those that are there already. */
  taken: readonly string[]
  /** Without it nothing can be added yet. */
  onAdd: ((text: string) => void) | undefined
  more?: ReactNode
}

export function AddRow({ prefix, placeholder, max, taken, onAdd, more }: AddRowProps) {
  const [typed, setTyped] = useState('')
  const text = typed.trim()
  const usable = !!onAdd && text !== '' && !taken.includes(text)
  const add = () => {
    if (!usable) return
    onAdd(text)
    setTyped('')
  }
  // Changes are saved without a press, and a name that is written is one.
  const leave = useEffectEvent(add)
  useLayoutEffect(() => () => leave(), [])
  return (
    <div data-act={`${prefix}-addrow`} className={styles.row}>
      <span className={styles.number}>＋</span>
      <TextField
        size="s"
        aria-label={placeholder}
        data-act={`${prefix}-new`}
        placeholder={placeholder}
        maxLength={max}
        value={typed}
        onValue={setTyped}
        onEnter={add}
      />
      {more}
      <Button size="s" data-act={`${prefix}-add`} disabled={!usable} onClick={add}>
        添加
      </Button>
    </div>
  )
}
