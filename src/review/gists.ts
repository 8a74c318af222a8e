/** The short sentences that a model says about a pupil's questions, without what it wraps around them. */
import { withoutQuotes } from '../../common/replies/lines'
import { readJson } from '../../common/replies/json'
import { textOf } from '../../common/replies/members'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { isRecord } from '../../common/settings/normalize'
import { clipped } from '../../common/text/cut'
import { withoutSigns } from '../../common/text/signs'
import { inWords } from '../rich/inWords'

const ENDING = /(?<![。.!！?？；;、\s])[。.!！?？；;、\s]+$/

/** `lead` is what the sentence around the gist says already. */
function cleanGist(text: string, lead: string, longest: number): string {
  const leading = new RegExp(`^(?:答案?[：:]\\s*)?(?:${lead}[：:]?\\s*)?`)
  // Whoever apologises tells nothing, and the review has words of its own. 抱歉和道歉的区别 is a question.
  if (/^\s*(?:很|非常)?(?:抱歉|对不起)(?:[，,。！!]|我|$)/.test(text) || isRefusal(text)) return ''
  const json = readJson(text)
  const said = isRecord(json) ? textOf(Object.values(json)[0]) : text
  let gist = withoutSigns(withoutWrapping(said))
    .replace(/\s+/g, ' ')
    .replace(/^\s*#+\s*/, '')
    .replace(leading, '')
    .trim()
  // Marks stand around marks, such as a full stop behind a quotation that ends in one.
  for (let pass = 0, before = ''; pass < 4 && gist !== before; pass++) {
    before = gist
    gist = withoutQuotes(gist.replace(ENDING, '')).replace(leading, '').trim()
  }
  // It goes on in a sentence, and half a formula would stay raw.
  return clipped(inWords(gist), longest)
}

/** "讲讲第 2 题" doesn't tell what was asked about, and the model says so. */
const UNKNOWN =
  /^(?:无|暂无|不明确|看不出来?)$|^(?:看不出|(?:无法|难以)(?:看出|判断|确定|概括)|没有(?:具体|明确|提到)|(?:这些|这几个)?(?:问题|内容|主题)+(?:比较|都)?(?:不明确|不具体|不清楚|分散))/

/** 问题, 问候语, 问号的 and 问路的 are words of their own; 问路程 and 问句子 aren't. */
const ASKED =
  '(?:(?:这些问题|孩子|学生|他|她)的?(?:问题)?)?主要(?:问题?的?是|问题(?:在于?|[：:])|是?在?问(?!题|候语|[号路句]的)的?|围绕)'

export function cleanAskGist(text: string): string {
  const gist = cleanGist(text, ASKED, 60)
  return UNKNOWN.test(gist) ? '' : gist
}

export const cleanQuizGist = (text: string): string => cleanGist(text, '完成测验', 160)
