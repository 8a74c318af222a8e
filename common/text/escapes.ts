import { decodeHtmlEntities } from './entities'
import { POWER, raised, withLowered } from './raised'

const BLANK = /<u>(?:\s|_|&\w+;)*<\/u>/gi
/** Formulas keep theirs, and systems of equations the end of each row: x+y=3 \\-x+2y=1 */
const ESCAPED = /(\$[^$\n]+\$|\\\\)|\\([_*.~#+-])/g
/** A page about web pages writes its tags so: &lt;p&gt; 是段落标签 */
const TAG = /&lt;\/?[a-z]\w*\s?\/?&gt;/i

/** The text with the signs that a model wrote for a web page or Markdown: （&nbsp;&nbsp;）, <u>   </u>, \_\_\_, 1\. */
export function withoutEscapes(text: string): string {
  const plain = withLowered(text)
    .replace(BLANK, '____')
    .replace(POWER, (_, above: string) => raised(above))
    .replace(ESCAPED, (_, formula?: string, sign?: string) => formula ?? sign!)
  return TAG.test(plain) ? plain : decodeHtmlEntities(plain)
}
