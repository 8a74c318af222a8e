/*
 * Checks that after a change of filter whose query fails, the pane shows the failure and no longer
 * the figures of the previous filter.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { TokenQueryResult } from '../../../common/records/ledger'
import { fakeBridge } from '../../bridge'
import { UsagePane } from './UsagePane'

it('shows no figures of another choice below a failure', async () => {
  const summary = { totalCalls: 41, firstTs: null, lastTs: null, byCapability: {} }
  fakeBridge({
    tokenQuery: async (wanted) => {
      // Only the query for failed calls throws. The first one succeeds and puts a figure on the
      // screen that could wrongly stay.
      if (wanted?.success === false) throw new Error('文件被占用')
      return {
        summary,
        entries: [],
        total: 41,
        pageSize: 25,
        capabilities: [],
      } as unknown as TokenQueryResult
    },
  })
  render(<UsagePane shown />)
  // Without waiting for the 41 here, its absence at the end would prove nothing.
  await screen.findByText('41')
  fireEvent.change(screen.getByLabelText('状态'), { target: { value: 'fail' } })
  await screen.findByText(/文件被占用/)
  expect(screen.queryByText('41')).toBeNull()
})
