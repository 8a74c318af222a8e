import { expect, it } from 'vitest'
import { chineseNumeral } from '../../common/text/numerals'
import { decodeHtmlEntities } from '../../common/text/entities'
import { markdownToPlain } from './plainText'

it.each([
  ['&amp;lt;', '&lt;'],
  ['&#128512;&#x6839;', '😀根'],
  ['&#1114112;&#x110000;', '&#1114112;&#x110000;'],
  ['9&pi; cm&sup2;&emsp;&there4;', '9π cm²\u2003∴'],
  ['&ldquo;3&times;4&rdquo;&hellip;', '“3×4”…'],
])('decodeHtmlEntities reads %s', (text, decoded) => expect(decodeHtmlEntities(text)).toBe(decoded))

it('markdownToPlain leaves the words alone', () => {
  const text = '<b>力</b> **三要素** ~~旧~~\n`F` ![图](a.png)[定义](http://a.cn) &lt;1&gt;'
  expect(markdownToPlain(text)).toBe('力 三要素 旧 F 定义 <1>')
})

it('chineseNumeral counts as a Chinese list does', () => {
  const numbers = [0, 10, 11, 15, 20, 21, 40, 99, 105, 120]
  expect(numbers.map(chineseNumeral).join(' ')).toBe('零 十 十一 十五 二十 二十一 四十 九十九 105 120')
})
