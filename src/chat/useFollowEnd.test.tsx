import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useFollowEnd } from './useFollowEnd'

function List({ ids }: { ids: readonly string[] }) {
  const { list } = useFollowEnd(ids.map((id) => ({ id, role: 'user' as const })))
  return (
    <div
      data-testid="list"
      ref={(box) => {
        if (box) Object.defineProperties(box, { scrollHeight: { value: 900 }, clientHeight: { value: 100 } })
        list.current = box
      }}
    />
  )
}

it('leads to a new question, wherever the list went while nobody was told', () => {
  const { rerender, getByTestId } = render(<List ids={['a']} />)
  const list = getByTestId('list')
  expect(list.scrollTop).toBe(900)
  // A column that opens, or was hidden, begins at its top.
  list.scrollTop = 0
  rerender(<List ids={['a', 'b']} />)
  expect(list.scrollTop).toBe(900)
})
