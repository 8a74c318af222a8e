/*
 * Checks that the update pane lists installation records in the reverse of the order in which the
 * bridge delivers them, each with its label.
 */
import { act, cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { InstallRecordEntry } from '../../../common/records/shell'
import { fakeBridge } from '../../bridge'
import { UpdatePane } from './UpdatePane'

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

it('lists what was installed with the newest first', async () => {
  const records: InstallRecordEntry[] = [
    { version: '1.0.0', action: 'install', ts: 1 },
    { version: '1.1.0', action: 'update', ts: 2 },
  ]
  fakeBridge({ loadInstallRecords: async () => records })
  // The async `act` lets the promised records arrive and render before the rows are looked up.
  await act(async () => void render(<UpdatePane shown />))
  const rows = [...document.querySelectorAll('[data-act="update-record-row"]')]
  expect(rows.map(({ textContent }) => textContent)).toEqual([
    expect.stringContaining('v1.1.0版本更新'),
    expect.stringContaining('v1.0.0首次安装'),
  ])
})
