import { stripBlocks } from '../../common/lecture/html'
import { without, withoutRetold } from '../../common/lecture/retold'
import { questionsOf } from '../../common/lecture/repeatedPages'
import { lectureWrongSections, pickLectureItem } from '../../common/lecture/report'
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

const VERDICT = /判定|错误|未作答|存疑|看不清/g

/** Headings alone would fill the book with mistakes that tell neither question nor answer. */
export function isBare(html: string): boolean {
  const wrong = lectureWrongSections(html)
  return wrong.length > 0 && wrong.every(({ body }) => !/[\p{L}\p{N}]/u.test(body.replace(VERDICT, '')))
}
