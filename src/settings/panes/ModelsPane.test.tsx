/*
 * Checks that each box for deep thinking writes its own switch in the draft and leaves that of its
 * neighbour alone.
 */
import { fireEvent, render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { AppSettings } from '../../../common/records/settings'
import { fakeBridge } from '../../bridge'
import { applySettings } from '../../window/settings'
import { currentDraft } from '../draft'
import { ModelsPane } from './ModelsPane'

it('lets a model think deeply when the box beside it is ticked, and no other', () => {
  // The save never settles, so no answer from it can touch the settings while the draft is
  // compared.
  fakeBridge({ saveSettings: () => new Promise(() => {}) })
  applySettings({ models: { thinkLlm: true, thinkLlmFast: false } } as AppSettings)
  render(<ModelsPane shown={false} />)
  // The boxes all have the same name and are told apart by the order of the rows: llm comes first,
  // llmFast second.
  const [chat, call] = screen.getAllByRole<HTMLInputElement>('checkbox', { name: '开启深度思考' })
  expect([chat!.checked, call!.checked]).toEqual([true, false])
  fireEvent.click(call!)
  expect(currentDraft().models).toEqual({ thinkLlm: true, thinkLlmFast: true })
  fireEvent.click(chat!)
  expect(currentDraft().models).toEqual({ thinkLlm: false, thinkLlmFast: true })
})
