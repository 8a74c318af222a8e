import { stripBlocks } from '../../common/lecture/html'
import { without, withoutRetold } from '../../common/lecture/retold'
import { questionsOf } from '../../common/lecture/repeatedPages'
import {
  LECTURE_ITEM_LABELS,
  lectureWrongSections,
  parseLectureSections,
  pickLectureItem,
} from '../../common/lecture/report'
import { resultOf } from '../../common/lecture/results'
import { standsInPrompt } from '../prompts/ownExample'

/** What weak models get wrong in the very form that was asked for. It ends here, before books, stars and parents hear of it. */

/** The page without what only repeats the prompt's example, and with each question told once. */
export function withoutSlips(html: string, prompt: string, isPaper: boolean): string {
  if (standsInPrompt(html, prompt)) return ''
  if (!isPaper) return withoutSampleErrors(html, prompt)
  const copied = questionsOf(html).filter(({ body }) =>
    standsInPrompt(pickLectureItem(body, '解题思路'), prompt),
  )
  return withoutRetold(without(html, copied))
}

const MARKED = /<li\b[^<>]*\bdata-err\b[^<>]*>([^<]*)<\/li>\s*/gi
const WRITTEN = /写成「([^」]+)」/

/** An error of the list has its reason further up, or it is the one that the prompt shows. */
function withoutSampleErrors(html: string, prompt: string): string {
  const above = stripBlocks(html.replace(MARKED, ''))
  return html.replace(MARKED, (item, said: string) => {
    const written = WRITTEN.exec(said)?.[1]
    return written && !above.includes(written) && standsInPrompt(said, prompt, written.length + 6) ? '' : item
  })
}

/** What a question says without telling anything of itself. That it wasn't answered is told. */
const NOTHING = new RegExp(
  `${LECTURE_ITEM_LABELS.join('|')}|(?:回答|作答)?(?:错误|不?正确|不对|有误)|存疑|看不清|请?(?:订正|改正|重做)|暂未细分到具体(?:知识点|步骤|错因)|(?:知识点|组合|错步|错因)=|本题|有|无|略`,
  'g',
)
/** Right or wrong, more or less: their answers are signs, or words of the above. */
const hasSign = (body: string) =>
  ['mark', 'number'].includes(resultOf(pickLectureItem(body, '正确答案'))?.kind ?? '')
const isEmpty = ({ body }: { body: string }) =>
  !hasSign(body) && !/[\p{L}\p{N}]/u.test(body.replace(NOTHING, ''))

/**
 * Whether the page's mistakes tell neither question nor answer: `all` where nothing else on it does, so that it would only
 * fill the book with headings.
 */
export function isBare(html: string): 'all' | 'mistakes' | false {
  const wrong = lectureWrongSections(html)
  if (wrong.length === 0 || !wrong.every(isEmpty)) return false
  return parseLectureSections(html).every(isEmpty) ? 'all' : 'mistakes'
}
