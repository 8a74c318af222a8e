/** The short sentences that a model says about a pupil's questions, without what it wraps around them. */
import { readJson } from '../../common/replies/json'
import { textOf } from '../../common/replies/questions'
import { isRefusal, withoutWrapping } from '../../common/replies/wrapping'
import { isRecord } from '../../common/settings/normalize'
import { clipped } from '../../common/text/cut'

const PAIRS = new Map(
  ['""', "''", '``', '“”', '‘’', '「」', '『』', '（）', '()'].map((pair) => [pair[0], pair[1]!]),
)

/** Marks around the whole text; "「错」字的写法" has its own. */
function withoutQuotes(text: string): string {
  const close = PAIRS.get(text[0])
  const end = close ? text.indexOf(close, 1) : -1
  if (close && (end < 0 || end === text.length - 1)) return text.slice(1, end < 0 ? undefined : -1)
  const last = text.at(-1)
  const isLoose = [...PAIRS].some(
    ([open, mark]) => mark === last && text.lastIndexOf(open!, text.length - 2) < 0,
  )
  return isLoose ? text.slice(0, -1) : text
}

const ENDING = /(?<![。.!！?？；;、\s])[。.!！?？；;、\s]+$/

/** `lead` is what the sentence around the gist says already. */
function cleanGist(text: string, lead: string, longest: number): string {
  const leading = new RegExp(`^${lead}[：:]?\\s*`)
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
