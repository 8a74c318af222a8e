import { cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, test } from 'vitest'
import { GroupCard } from './GroupCard'
import { Sorting } from './sorting'

afterEach(cleanup)

test.each([
  ['数学', '数学'],
  ['道德与法治', '道德与法治'],
  ['未识别', ''],
])('photos of %s are offered as "%s"', (subject, shown) => {
  const group = { subject, type: 'paper', title: '', description: '', imageIndexes: [] }
  render(<GroupCard sorting={new Sorting([], '')} photos={[]} group={group} index={0} />)
  expect(screen.getByLabelText<HTMLSelectElement>('科目').value).toBe(shown)
})
