import { render } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { useFollowEnd } from './useFollowEnd'

function List({ ids }: { ids: readonly string[] }) {
  const { list } = useFollowEnd(ids.map((id) => ({ id, role: 'user' as const })))
  return <div data-testid="list" ref={list} />
}

it('leads to a new question, wherever the list went while nobody was told', () => {
  vi.spyOn(HTMLElement.prototype, 'scrollHeight', 'get').mockReturnValue(900)
  const { rerender, getByTestId } = render(<List ids={['a']} />)
  const list = getByTestId('list')
  expect(list.scrollTop).toBe(900)
  // A column that opens, or was hidden, begins at its top.
  list.scrollTop = 0
  rerender(<List ids={['a', 'b']} />)
  expect(list.scrollTop).toBe(900)
  vi.restoreAllMocks()
})
