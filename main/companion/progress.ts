import { simplified } from '../../common/text/simplified'

/** Also the last of several: 第1、2题. */
const NUMBER = /第(?:\s*\d{1,3}\s*[-~～至到、和])*\s*(\d{1,3}|[一二三四五六七八九十]{1,3})\s*[道小]?[题问]/g
const DIGITS = '一二三四五六七八九'
const NOT_BEGUN = /还没|尚未|未做|未写|没有?(?:[做写字动手作]|任何)|空白|没开始|下一/
const NOW = /正在|正做|做到|写到|进行到|此刻|目前|现在/

function numberOf(written: string): number {
  if (/^\d/.test(written)) return Number(written)
  const [tens, ones] = written.includes('十') ? written.split('十') : ['', written]
  const ten = written.includes('十') ? DIGITS.indexOf(tens!) + 1 || 1 : 0
  return ten * 10 + (ones ? DIGITS.indexOf(ones) + 1 : 0)
}

/** The question that the pupil has reached: "第3题", or nothing. Anything else is chatter that must not reach him. */
export function progressIn(reply: string): string {
  if (/识别不出|无法(?:识别|判断|确定)/.test(reply)) return ''
  const [, bare] = /^(?:题|question)?\s*(\d{1,3})[.。]?$/i.exec(reply.trim()) ?? []
  if (bare) return `第${bare}题`
  const said = simplified(reply)
    .replace(/[*_`"“”「」『』]/g, '')
    .split(/[，。；！？,;!?\n（()）]+/)
    .filter((part) => !NOT_BEGUN.test(part))
    .map((part) => ({
      isNow: NOW.test(part),
      numbers: [...part.matchAll(NUMBER)].map((found) => numberOf(found[1]!)),
    }))
    .filter(({ numbers }) => numbers.length > 0)
  const now = said.filter(({ isNow }) => isNow)
  const numbers = (now.length > 0 ? now : said).flatMap((part) => part.numbers)
  return numbers.length > 0 ? `第${Math.max(...numbers)}题` : ''
}
