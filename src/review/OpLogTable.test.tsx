/*
 * Picks a first and a last day in the rendered table and checks which rows are left.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { OpEntry } from '../../common/records/ledger'
import { OpLogTable } from './OpLogTable'

it('shows the days from the first to the last that were chosen, both included', () => {
  // Months count from 0, so 4 is May; the events go in oldest first.
  const events = [1, 2, 3, 4].map((day): OpEntry => ({
    id: `${day}`,
    at: new Date(2026, 4, day, 20).getTime(),
    action: 'assign.create',
    result: 'ok',
    trigger: 'manual',
  }))
  const { container } = render(<OpLogTable events={events} assignments={[]} loading={false} />)
  fireEvent.change(screen.getByLabelText('开始日期'), { target: { value: '2026-05-02' } })
  fireEvent.change(screen.getByLabelText('结束日期'), { target: { value: '2026-05-03' } })
  const shown = [...container.querySelectorAll('[data-act="op-at"]')].map(({ textContent }) =>
    textContent!.slice(0, 5),
  )
  // Newest first, the reverse of how they were given. Both chosen days stay; the 1st and the 4th
  // drop out.
  expect(shown).toEqual(['05-03', '05-02'])
})
