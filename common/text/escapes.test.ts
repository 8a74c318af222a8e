import { expect, test } from 'vitest'
import { withoutEscapes } from './escapes'

test.each([
  ['8+5=（&nbsp;&nbsp;）', '8+5=（  ）'],
  ['<u>   </u>是首都，长<u>&nbsp;&nbsp;</u>米', '____是首都，长____米'],
  [String.raw`1\. She \_\_\_ a teacher. 3\*4`, '1. She ___ a teacher. 3*4'],
  ['3 &lt; 5，9&pi; cm&sup2;，8 m<sup>3</sup>', '3 < 5，9π cm²，8 m³'],
  ['H<sub>2</sub>SO<sub>4</sub>，a<sub>n-1</sub>，F<sub>浮</sub>', 'H₂SO₄，a_{n-1}，F_{浮}'],
])('%j is read as %j', (text, read) => expect(withoutEscapes(text)).toBe(read))

test.each([
  '&lt;p&gt; 是段落标签，&nbsp; 是空格',
  'He goes to school <u>by bus</u>.',
  String.raw`$\underline{\_\_}$ 和 \frac{1}{2}`,
  String.raw`$$\begin{cases}x+y=3\\-x+2y=1`,
  '2*3*4，2~3，____，AT&T',
])('%j stays', (text) => expect(withoutEscapes(text)).toBe(text))
