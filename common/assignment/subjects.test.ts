import { expect, test } from 'vitest'
import { asInList, nameByNow } from './subjects'

test.each([
  ['数学', '小学数学 语文', '小学数学'],
  ['小学数学', '数学 语文', '数学'],
  ['语文', '数学 大语文', '大语文'],
  // Both of them are there.
  ['数学', '数学 小学数学', '数学'],
  // One child's or the other's.
  ['数学', '小学数学 初中数学', '数学'],
  // It was removed, not renamed.
  ['奥数', '数学 语文', '奥数'],
  ['', '数学', ''],
  ['未识别', '数学 语文', '未识别'],
])('records of "%s" belong, in a list of %s, to "%s"', (subject, list, now) =>
  expect(nameByNow(subject, list.split(' '))).toBe(now),
)

test.each([
  ['数学', '奥数 小学数学', '小学数学'],
  ['数学', '奥数 语文', '奥数'],
  ['数学', '小学数学 初中数学', '小学数学'],
  ['语文', '数学 大语文', '大语文'],
  ['', '数学', ''],
])('new homework in "%s" is registered, in a list of %s, as "%s"', (subject, list, name) =>
  expect(asInList(subject, list.split(' '))).toBe(name),
)
