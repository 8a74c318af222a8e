/*
 * Mounts a small desk inside the kept room, then hides it and shows it again. A list of what the
 * desk was told proves that it was never unmounted, and the focus, the sound, the Escape key and
 * the minimized pill are checked on both sides of the change.
 */
import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { useEffect } from 'react'
import { afterEach, expect, it, vi } from 'vitest'
import { MinimizedPill } from '../ui/chrome/MinimizedPill'
import { useEscape } from '../ui/layers/useEscape'
import { useOnLeaving } from '../ui/layers/here'
import { KeptRoom } from './KeptRoom'

afterEach(cleanup)

it('stays as it is while another room is shown, silent and out of the way', () => {
  const told: string[] = []
  // Counts the calls and keeps the real pause of the media element from running.
  const pause = vi.spyOn(HTMLMediaElement.prototype, 'pause').mockImplementation(() => {})
  function Desk() {
    useEffect(() => {
      told.push('opened')
      return () => void told.push('closed')
    }, [])
    useOnLeaving(() => told.push('left'))
    useEscape(() => told.push('escape'), 'popup')
    return (
      <>
        <input aria-label="答案" />
        <audio />
        <MinimizedPill title="知识清单" onRestore={() => {}} onClose={() => {}} />
      </>
    )
  }
  const view = (here: boolean) => (
    <>
      <nav>
        <button>作业</button>
      </nav>
      <KeptRoom here={here}>
        <Desk />
      </KeptRoom>
    </>
  )
  const { rerender } = render(view(true))
  const answer = screen.getByLabelText('答案')
  answer.focus()
  // The button lies outside the kept room, so the input remains the last focus noted there. Focus
  // within a nav counts as free to be taken back.
  screen.getByText('作业').focus()
  rerender(view(false))
  expect([told, pause.mock.calls.length, screen.queryByText('知识清单')]).toEqual([
    ['opened', 'left'],
    1,
    null,
  ])
  // Escape must not reach the desk while it is hidden, so the list stays as it was.
  fireEvent.keyDown(document.body, { key: 'Escape' })
  rerender(view(true))
  expect([told, document.activeElement]).toEqual([['opened', 'left'], answer])
  expect(screen.getByText('知识清单')).toBeTruthy()
  fireEvent.keyDown(document.body, { key: 'Escape' })
  expect(told.at(-1)).toBe('escape')
})
