/** Tells where a question ends above what else is printed at the end of its page or part. */
import { isPart } from '../../../common/lecture/questionNumber'
import { CONTENT, FIGURE, OPTION, type Place } from './numbers'
import { ROOM, WRITTEN } from './written'

/** So long an option may go on in the next line. */
const ROW = 25
/** Words that announce more text, or ask to do something with it. */
const ANNOUNCING = /[下例图表读看听据说哪选写]/
const POINTS = String.raw`\s*(?:[(（][^()（）]{1,6}分[)）])?[\s${WRITTEN}]*$`
const ASKED = new RegExp(`[？?]${POINTS}`)
const STATED = new RegExp(`。${POINTS}`)

const isAnswered = (line: string): boolean =>
  OPTION.test(line) ? line.length < ROW : line.includes(WRITTEN) && !line.replaceAll(WRITTEN, '').trim()

/** Whether nothing more belongs to a question: it is answered or asked, or its blanks stand in a whole sentence. */
function isComplete(line: string): boolean {
  const isWhole = ASKED.test(line) || (STATED.test(line) && ROOM.test(line))
  return isAnswered(line) || (isWhole && /\p{Script=Han}/u.test(line) && !ANNOUNCING.test(line))
}

/** Plain words that are no sentence, and stand neither in brackets nor behind a label. */
const PLAIN = new RegExp(`^[^\\d${FIGURE}(（“—]*\\p{Script=Han}[^\\d${FIGURE}]*$`, 'u')
const BELONGS = /[。？?”)）]\s*$|^.{1,4}[：:]|^.{1,8}[：:]\s*\S/
const isLoose = (line: string): boolean => PLAIN.test(line) && !BELONGS.test(line) && !CONTENT.test(line)

/** So much of a text is read beside the end of a page. */
const NEAR = 600
const linesBefore = (end: number, { text: start }: Place, text: string): string[] =>
  text
    .slice(Math.max(start, end - NEAR), end)
    .split('\n')
    .reverse()

/** Where the last question before `end` is over, though its page or part goes on. */
export function ownEnd(end: number, last: Place | undefined, text: string): number {
  if (!last || isPart(last)) return end
  let over = end
  for (const line of linesBefore(end, last, text)) {
    if (line.trim()) {
      if (isComplete(line)) return over
      if (!isLoose(line)) return end
    }
    over -= line.length + 1
  }
  return end
}

/** What a question goes on with, as opposed to the running head of a page. */
const SENTENCE = /[。，、？！；：,.?!;:]/

/** Whether the last question of a page goes on in the next one, which begins with that line. */
export function goesOn(end: number, last: Place | undefined, next: string, text: string): boolean {
  if (!last || isPart(last)) return false
  const line = linesBefore(end, last, text).find((one) => one.trim()) ?? ''
  if (isAnswered(line) || OPTION.test(next)) return OPTION.test(next)
  return CONTENT.test(next) || (SENTENCE.test(next) && !isComplete(line))
}
