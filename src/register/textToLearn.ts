/** Tells a text that somebody has written out, to learn or to copy it, from words that say what is to be done. */
import { codeInWords } from '../../common/assignment/typeWords'
import { isWordEntry, WORD_ROW } from '../../common/text/wordEntry'

/** Four verses of the same length. */
const VERSES = [5, 7].map(
  (length) =>
    new RegExp(
      String.raw`(?<!\p{Script=Han})(?:\p{Script=Han}{${length}}[^\p{L}\p{N}]{1,9}){3}\p{Script=Han}{${length}}(?!\p{Script=Han})`,
      'u',
    ),
)
/** Tasks and messages may have short and equal lines as well. */
const TASK =
  /[抄练页题课卷请]|作业|完成|预习|背诵|口算|听写|默写|老师|家长|同学们|大家|各位|通知|[明今]天|语文|数学|英语|科学|单元/
const AUTHOR =
  /^(?:[〔［（([]?\s?\p{Script=Han}{1,4}\s?[〕］）)\]·・\s]\s?)?\p{Script=Han}{2,4}(?:[·・]\p{Script=Han}{1,5})?$/u

const BOOK = /^《[^《》]{2,16}》$/

/** What a message or an exercise has, and no text of a lesson. */
const NO_LESSON =
  /[\d_=（(@]|\p{Extended_Pictographic}|[:：](?![“"])|带|交|提醒|注意|记得|谢谢|孩子|[？?]\s*$/u

/** A title, often its author or the book that it is from, and sentences below. */
function isBelowTitle(text: string): boolean {
  const [head = '', second = '', third = ''] = text.split(/\s*\n\s*/, 3)
  const title = head.replace(/^(?:第.{1,3}课|\d{1,2}[、.\s])\s*/, '')
  const isBody = (line: string) => /^.{3,}[，。；！？]/.test(line)
  if (!/^[^，。！？；：,!?;:]{1,16}$/.test(title)) return false
  if ((AUTHOR.test(second) || BOOK.test(second)) && isBody(third))
    return !TASK.test(`${title}${second}${third.slice(0, 60)}`)
  const body = text.slice(head.length).trim()
  const opening = `${title}\n${body.slice(0, 100)}`
  return (
    isBody(second) &&
    /[。！]/.test(body) &&
    !codeInWords(title) &&
    !TASK.test(opening) &&
    !NO_LESSON.test(opening)
  )
}

const isPoem = (text: string) =>
  VERSES.some((verses) => {
    const found = verses.exec(text)?.[0]
    return !!found && !TASK.test(found)
  })

/** Gaps, options and numbers belong to exercises, and orders to a list of tasks. */
const ENGLISH_TASK =
  /[_=\p{Script=Han}]|\(\s*\)|^\s*(?:\(?\d{1,2}[.)]|[A-D][.)])|(?:^|[.!?:]\s)\s*(?:please|read|finish|copy|recite|write|do|review|listen|preview|complete|fill|choose|answer|translate|homework|remember|memori[sz]e)\b/imu

const isEnglishText = (lines: readonly string[], text: string) =>
  (lines.length > 1 ? /[a-z][.!?]/i : /(?:[a-z][.!?]\s[^.!?]{4,80}){2}[.!?]/i).test(text) &&
  !ENGLISH_TASK.test(text)

/** A heading such as Unit 5 Words may stand above the words. */
function isWordList([first = '', ...rest]: readonly string[]): boolean {
  const isHeading = /^[^:：]{1,20}$/.test(first) && !codeInWords(first)
  return rest.length > 1 && rest.every(isWordEntry) && (isHeading || isWordEntry(first))
}

/** What a written text is there for; undefined for a task. */
export function purposeOf(given: string): 'recite' | 'copy' | undefined {
  const text = given.slice(0, 2000).trim()
  // Below the head of a table is a line of dashes.
  const lines = text.split('\n').filter((line) => /[\p{L}\p{N}]/u.test(line))
  if (isBelowTitle(text) || isPoem(text) || isEnglishText(lines, text) || isWordList(lines)) return 'recite'
  return WORD_ROW.test(text) && !TASK.test(text) ? 'copy' : undefined
}
