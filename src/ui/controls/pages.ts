import { useState } from 'react'

export const pageCount = (total: number, size: number) => Math.max(1, Math.ceil(total / size))

/** Brings a page number into the pages that there are; an unusable one counts as the first. */
export const clampPage = (page: number, total: number, size: number) =>
  Math.min(Math.max(Math.floor(page) || 1, 1), pageCount(total, size))

/**
 * Pages a list: `shown` are the rows of the current page, `pager` goes to the `Pager`. Another `filter`, as one text of
 * all conditions, starts at the first page again.
 */
export function usePages<T>(rows: readonly T[], size: number, filter = '') {
  const [wanted, setWanted] = useState({ filter, page: 1 })
  if (wanted.filter !== filter) setWanted({ filter, page: 1 })
  const page = clampPage(wanted.page, rows.length, size)
  // A list that shrank has brought the page back for good; growing again must not jump.
  if (wanted.filter === filter && wanted.page !== page) setWanted({ filter, page })
  return {
    shown: rows.slice((page - 1) * size, page * size),
    pager: { page, size, total: rows.length, onValue: (next: number) => setWanted({ filter, page: next }) },
  }
}
