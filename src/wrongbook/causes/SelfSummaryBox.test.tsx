/*
 * Covers a recognition result that arrives after further typing. The dictation hook is replaced by
 * one that records the options of each render, so the test can answer through those of the first.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import type { DictationOptions } from '../../voice/dictation'
import { SelfSummaryBox } from './SelfSummaryBox'

/**
 * Hoisted because vi.mock moves above the imports, and its factory needs this array.
 */
const given = vi.hoisted(() => ({ options: [] as DictationOptions[] }))
vi.mock('../../voice/hooks', () => ({
  useDictation: (_: string, options: DictationOptions) => {
    given.options.push(options)
    return { phase: 'recognising', elapsed: 0, toggle: () => {} }
  },
}))

test('what is typed while speech is being recognised stays', () => {
  const drafts: string[] = []
  render(
    <SelfSummaryBox
      prefix="s"
      text="看错了"
      onText={(text) => drafts.push(text)}
      onCancel={() => {}}
      onSubmit={() => {}}
    />,
  )
  const box = screen.getByRole('textbox')
  fireEvent.change(box, { target: { value: '看错了单位' } })
  // A recognition answers whoever was there when it began.
  act(() => given.options[0]!.onText('下次先圈出来'))
  // The callback of the first render still has to append to the latest text, not to the one it
  // began with.
  expect(box).toHaveProperty('value', '看错了单位\n下次先圈出来')
  expect(drafts.at(-1)).toBe('看错了单位\n下次先圈出来')
})
