import type { ComponentProps } from 'react'
import { Button } from './Button'
import { cx } from './cx'
import { clampPage, pageCount } from './pages'
import styles from './Pager.module.css'

type PagerProps = Omit<ComponentProps<'nav'>, 'onChange'> & {
  page: number
  size: number
  total: number
  onValue: (page: number) => void
  /** Begins the marks `-pager`, `-prev`, `-page`, `-next` and `-range`. */
  prefix: string
  /** Without arrows and without the range, for tables that already name it. */
  short?: boolean
  /** Tells the number of all rows beside that of the page. */
  counted?: boolean
}

export function Pager({
  page,
  size,
  total,
  onValue,
  prefix,
  short,
  counted,
  className,
  ...rest
}: PagerProps) {
  const pages = pageCount(total, size)
  const at = clampPage(page, total, size)
  const first = (at - 1) * size + 1
  const act = (name: string) => `${prefix}-${name}`
  return (
    <nav aria-label="翻页" data-act={act('pager')} {...rest} className={cx(styles.pager, className)}>
      <Button
        size="s"
        title="上一页"
        data-act={act('prev')}
        disabled={at <= 1}
        onClick={() => onValue(at - 1)}
      >
        {short ? '上一页' : '‹ 上一页'}
      </Button>
      <span data-act={act('page')}>{`第 ${at} / ${pages} 页${counted ? ` · 共 ${total} 条` : ''}`}</span>
      <Button
        size="s"
        title="下一页"
        data-act={act('next')}
        disabled={at >= pages}
        onClick={() => onValue(at + 1)}
      >
        {short ? '下一页' : '下一页 ›'}
      </Button>
      {!short && (
        <span data-act={act('range')} className={styles.range}>
          {`第 ${first}–${Math.min(at * size, total)} 条，共 ${total} 条`}
        </span>
      )}
    </nav>
  )
}
