/** The short sentences that a model says about a pupil's questions, without what it wraps around them. */
import { withoutQuotes } from '../../common/replies/lines'
import { readJson } from '../../common/replies/json'
import { textOf } from '../../common/replies/members'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { isRecord } from '../../common/settings/normalize'
import { clipped } from '../../common/text/cut'

const ENDING = /(?<![。.!！?？；;、\s])[。.!！?？；;、\s]+$/

/** `lead` is what the sentence around the gist says already. */
function cleanGist(text: string, lead: string, longest: number): string {
  const leading = new RegExp(`^(?:答案?[：:]\\s*)?(?:${lead}[：:]?\\s*)?`)
  // A pupil's questions are about no apology: the review then has words of its own.
  if (/^\s*(?:很|非常)?(?:抱歉|对不起)/.test(text) || isRefusal(text)) return ''
  const json = readJson(text)
  const said = isRecord(json) ? textOf(Object.values(json)[0]) : text
  let gist = withoutWrapping(said)
    .replace(/\s+/g, ' ')
    .replace(/\*\*|__/g, '')
    .replace(/^\s*#+\s*/, '')
    .replace(leading, '')
    .trim()
  // Marks stand around marks, such as a full stop behind a quotation that ends in one.
  for (let pass = 0, before = ''; pass < 4 && gist !== before; pass++) {
    before = gist
    gist = withoutQuotes(gist.replace(ENDING, '')).replace(leading, '').trim()
  }
  return clipped(gist, longest)
}

const ASKED = '(?:(?:这些问题|孩子|学生|他|她)的?(?:问题)?)?主要(?:问的?是|是?在?问的?|围绕)'

export const cleanAskGist = (text: string): string => cleanGist(text, ASKED, 60)
export const cleanQuizGist = (text: string): string => cleanGist(text, '完成测验', 160)
