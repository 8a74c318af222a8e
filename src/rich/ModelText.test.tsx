/*
 * Compares the visible words, with every kind of white space read as a plain space, since `&emsp;`
 * yields a wide one.
 */
import { render } from '@testing-library/react'
import { expect, it } from 'vitest'
import { ModelText } from './ModelText'

it.each([
  ['公分母应该是 **12**。', '公分母应该是 12。'],
  ['下列说法**错误**的是（&emsp;）', '下列说法错误的是（ ）'],
  ['**面积**是 2*3*4=24 cm&sup2;，不是 2~3', '面积是 2*3*4=24 cm²，不是 2~3'],
  ['He goes <u>by bus</u>.（对划线部分提问）', 'He goes by bus.（对划线部分提问）'],
  ['____填 `is`，2**3 是 8，3**2 是 9', '____填 is，2**3 是 8，3**2 是 9'],
])('%j shows %j', (text, shown) =>
  expect(render(<ModelText text={text} />).container.textContent.replace(/\s/g, ' ')).toBe(shown),
)

// The table above sees only words, so the bold element is checked here; the power sign in `2**3`
// must not start another.
it('keeps the words bold that an exercise asks about', () => {
  const { container } = render(<ModelText text="小兔子**连忙**跑回家，2**3 是 8" />)
  expect(Array.from(container.querySelectorAll('strong'), (bold) => bold.textContent)).toEqual(['连忙'])
})
