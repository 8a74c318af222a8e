import { expect, test } from 'vitest'
import { resultOf } from './results'

test.each([
  ['B', 'B. 洛阳', '选 B'],
  ['24', '24 平方米', '8×3=24', '24m²', '$24$'],
  ['1/2', String.raw`\frac{1}{2}`],
  ['√', '正确', '对', '√（正确）'],
  ['×', '错误', '错', '✗'],
  ['x=5', '5'],
  ['7……2', '商 7，余 2'],
  ['荒野', '「荒野」'],
  ['答案不唯一', '答案不唯一，合理即可'],
])('%s is the same as %s', (first, ...others) => {
  const result = resultOf(first)
  expect(result).toBeDefined()
  for (const other of others) expect(resultOf(other)).toEqual(result)
})

test.each([
  ['B', 'C'],
  ['x>2', 'x<2'],
  ['-3', '3'],
  ['−3', '3'],
  ['5a', '5b'],
  ['A dog.', 'A'],
  ['5 厘米 3 毫米', '5 厘米'],
])('%s is another result than %s', (one, other) => expect(resultOf(one)).not.toEqual(resultOf(other)))

test('a report that is not sure gives none', () => expect(resultOf('本题存疑')).toBeUndefined())
