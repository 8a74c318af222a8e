/** The short sentences that a model says about a pupil's questions, without what it wraps around them. */
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { clipped } from '../../common/text/cut'

const OPENING = /^["'`“‘「『（(]+/
const CLOSING = /(?<!["'`”’」』）)])["'`”’」』）)]+$/
const ENDING = /(?<![。.!！?？；;、\s])[。.!！?？；;、\s]+$/

/** `lead` is what the sentence around the gist says already. */
function cleanGist(text: string, lead: string, longest: number): string {
  const leading = new RegExp(`^${lead}[：:]?\\s*`)
  // A pupil's questions are about no apology: the review then has words of its own.
  if (/^\s*(?:很|非常)?(?:抱歉|对不起)/.test(text) || isRefusal(text)) return ''
  let gist = withoutWrapping(text)
    .replace(/\s+/g, ' ')
    .replace(/\*\*|__/g, '')
    .replace(/^\s*#+\s*/, '')
    .replace(leading, '')
    .trim()
  // Marks stand around marks, such as a full stop behind a quotation that ends in one.
  for (let pass = 0, before = ''; pass < 4 && gist !== before; pass++) {
    before = gist
    gist = gist.replace(ENDING, '').replace(OPENING, '').replace(CLOSING, '').replace(leading, '').trim()
  }
  return clipped(gist, longest)
}

export const cleanAskGist = (text: string): string => cleanGist(text, '主要问的是', 60)
export const cleanQuizGist = (text: string): string => cleanGist(text, '完成测验', 160)
