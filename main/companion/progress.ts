import { numberValue } from '../../common/text/numerals'
import { simplified } from '../../common/text/simplified'

/** Also the last of several: 第1、2题. */
const NUMBER = /第(?:\s*\d{1,3}\s*[-~～至到、和])*\s*(\d{1,3}|[一二三四五六七八九十]{1,3})\s*[道小]?[题问]/g
const NOT_BEGUN = /还没|尚未|未做|未写|没有?(?:[做写字动手作]|任何)|空白|没开始|下一/
const NOW = /正在|正做|做到|写到|进行到|此刻|目前|现在/

/** The question that the pupil has reached: "第3题", or nothing. Anything else is chatter that must not reach him. */
export function progressIn(written: string): string {
  const reply = simplified(written)
  if (/识别不出|无法(?:识别|判断|确定)/.test(reply)) return ''
  const [, bare] = /^(?:题|question)?\s*(\d{1,3})[.。]?$/i.exec(reply.trim()) ?? []
  if (bare) return `第${bare}题`
  const said = reply
    .replace(/[*_`"“”「」『』]/g, '')
    .split(/[，。；！？,;!?\n（()）]+/)
    .filter((part) => !NOT_BEGUN.test(part))
    .map((part) => ({
      isNow: NOW.test(part),
      numbers: [...part.matchAll(NUMBER)].map((found) => numberValue(found[1]!)),
    }))
    .filter(({ numbers }) => numbers.length > 0)
  const now = said.filter(({ isNow }) => isNow)
  const numbers = (now.length > 0 ? now : said).flatMap((part) => part.numbers)
  return numbers.length > 0 ? `第${Math.max(...numbers)}题` : ''
}
