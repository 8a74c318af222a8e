/*
 * Renders the form with a fake bridge and a changing record. The cases cover typing during a
 * running save, a record that changes under a focused field, and the box that needs both
 * `directDone` and a done status.
 */
import { act, cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import type { Assignment } from '../../../common/records/assignment'
import { makeAssignment } from '../../assignment/records'
import { fakeBridge } from '../../bridge'
import { InfoForm } from './InfoForm'

afterEach(() => {
  cleanup()
  fakeBridge(null)
})

it('keeps what is typed while the rest is being saved', async () => {
  const homework = makeAssignment('2026-03-05', { subject: '数学', title: '练习' })
  // The patch hangs until `answer` is called, so the second typing falls in the middle of the
  // first save.
  let answer!: () => void
  const patch = vi.fn(async (_: string, change: object) => {
    await new Promise<void>((resolve) => (answer = resolve))
    return { ...homework, ...change } as Assignment
  })
  fakeBridge({ patchAssignment: patch, listAssignments: async () => [] })
  const { rerender } = render(<InfoForm assignment={homework} />)
  const type = (value: string) => fireEvent.change(screen.getByLabelText('标题'), { target: { value } })
  type('周测')
  fireEvent.click(screen.getByText('保存信息'))
  type('周测三')
  await act(async () => answer())
  rerender(<InfoForm assignment={{ ...homework, title: '周测' }} />)
  expect(screen.getByLabelText<HTMLInputElement>('标题').value).toBe('周测三')
  fireEvent.click(screen.getByText('保存信息'))
  // Two calls in this order show that the text typed during the first save stayed a change of its
  // own and could still be sent.
  expect(patch.mock.calls.map(([, change]) => change)).toMatchObject([{ title: '周测' }, { title: '周测三' }])
})

it('changes nothing in the field that the pupil is in', () => {
  const homework = makeAssignment('2026-03-06', { title: '练习册P25' })
  const { rerender } = render(<InfoForm assignment={homework} />)
  const title = screen.getByLabelText<HTMLInputElement>('标题')
  fireEvent.focus(title)
  rerender(<InfoForm assignment={{ ...homework, title: '练习册第25页' }} />)
  expect(title.value).toBe('练习册P25')
  // Nothing was typed, so leaving the field drops the held text and the record's newer title
  // appears.
  fireEvent.blur(title)
  expect(title.value).toBe('练习册第25页')
})

it.each([
  ['finished after it was registered', {}, false],
  ['registered as done', { directDone: true }, true],
  ['registered as done by mistake', { directDone: true, studyStatus: 'todo' as const }, false],
])('tells whether homework was done before: %s', (_, facts, ticked) => {
  render(<InfoForm assignment={{ ...makeAssignment('2026-03-05'), studyStatus: 'submitted', ...facts }} />)
  expect(screen.getByRole<HTMLInputElement>('checkbox').checked).toBe(ticked)
})
