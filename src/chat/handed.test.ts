import { expect, test } from 'vitest'
import { withHanded } from './handed'

const MARKED = '两点之间，线段最短。'

test.each([
  ['as it was handed in', MARKED, [MARKED, '没看懂'], ''],
  ['behind a draft', `第3题我想\n${MARKED}`, [MARKED, '没看懂'], '第3题我想'],
  ['shortened', '线段最短', ['线段最短', '没看懂'], ''],
  ['shortened behind a draft', '第3题我想\n线段最短。', ['线段最短。', '没看懂'], '第3题我想'],
  ['turned into a question of his own', '线段最短吗', ['没看懂'], '线段最短吗'],
  ['taken out again', '', ['没看懂'], ''],
])('marked text %s goes along with what he says', (_, draft, asked, left) =>
  expect(withHanded(draft, [MARKED], '没看懂')).toEqual({ text: asked.join('\n'), left }),
)
