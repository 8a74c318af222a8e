/*
 * Renders the bag with more questions than it draws and checks that its two headings count the
 * hidden ones too.
 */
import { render, screen } from '@testing-library/react'
import { expect, it } from 'vitest'
import type { AskBagItem } from '../../common/records/study'
import { Bag } from './Bag'
import { splitBagItems } from './contents'

it('counts the questions that are not drawn as well', () => {
  // The 70 open ones give 60 bubbles and 10 hidden, the 60 mastered ones 50 bricks and 10 hidden.
  const items = Array.from({ length: 130 }, (_, at): AskBagItem => ({
    ...{ id: `q${at}`, text: `问题${at}`, subject: '', source: '', createdAt: at },
    state: at < 70 ? 'open' : 'mastered',
  }))
  render(
    <Bag
      content={splitBagItems(items, '')}
      loading={false}
      fresh={undefined}
      bumped={false}
      onPress={() => {}}
    />,
  )
  expect(screen.getAllByRole('heading').map(({ textContent }) => textContent)).toEqual([
    '未掌握 70',
    '已掌握 60',
  ])
})
