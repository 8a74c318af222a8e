import { upToLastEnd } from '../text/markup'
import { namesFault, saysNothingWrong } from './copyRemarks'
import { stripBlocks, stripTags } from './html'

/** Reads the check of copied text: one part for each page, with the errors listed for the program at its end. */

export const COPY_ERRORS_MAX = 50

/** What is missing was written as nothing. A word that is to be copied three times may stand there twice. */
const withOmission = (text: string): string =>
  text.replace(
    /(」\s?)写成\s?(?:「[\s（(〔]{0,3}[)）〕]?\s?」|「[（(〔]?(?:空白?|无|没有?写?|未写|漏[抄写了]?|缺)[)）〕]?」(?=\s?[（(]漏))/g,
    '$1少抄了',
  )

/** The errors that the check of copied text lists for the program, in their order. */
export function buildCopyErrorsFromReport(reportHtml: string | null | undefined): string[] {
  return copyPages(reportHtml ?? '')
    .flatMap((page) => {
      // An item that broke off has no end of its own, and the next part begins with a heading.
      const parts = page.split(/<h2(?!\w)/i)
      if (/data-(?:copy-errors|err)/i.test(page)) return parts.flatMap(markedItems)
      const listed = itemsAtEnd(parts.at(-1)!)
      return listed.length ? listed : parts.flatMap(itemsUnderErrors)
    })
    .filter((text) => text && !saysNothingWrong(text) && !isSame(text))
    .map(withOmission)
    .slice(0, COPY_ERRORS_MAX)
}

const PAIR =
  /[「『“"]([^」』”"]{1,99})[」』”"]\s?(?:[误错]?写[成为作]了?|应[为是]|→)\s?[「『“"]([^」』”"]{1,99})[」』”"](.*)$/
/** No sign can be typed for a character that lacks a stroke: （少了一横）, 右边写错. */
const MISWRITTEN = /[笔画横竖撇捺点钩提折旁部左右上下里]/
const QUOTED = /[「『“"]/
/** 「舞」写成「舞」 is a slip of the model, unless it tells what is wrong with the character, or of another one. */
function isSame(item: string): boolean {
  const [, right = '', written, remark = ''] = PAIR.exec(item) ?? []
  return right.trim() === written?.trim() && !MISWRITTEN.test(remark) && !QUOTED.test(remark)
}

const itemsIn = (html: string) =>
  [...upToLastEnd(html, 'li').matchAll(/<li(?!\w)((?:(?!<li(?!\w))[^>])*)>([\s\S]*?)<\/li>/gi)].map(
    ({ 1: attributes = '', 2: content = '', index }) => ({ attributes, text: stripTags(content), index }),
  )

/** The list for the program. */
const LIST = /<ul[^<>]*data-copy-errors/i
const ERROR_HEADING = /^<h[1-6][^]{0,80}?(?:错别字|错字|漏项|漏抄)[^]{0,40}?<\/h/i

/** Some models mark the list and not its items. */
function markedItems(part: string): string[] {
  const list = part.search(LIST)
  return itemsIn(part).flatMap(({ attributes, text, index }) =>
    /data-err/i.test(attributes) || (list >= 0 && index > list) ? text : [],
  )
}

/** Markdown has no mark for the list, which stands below the last words and has a form of its own. */
const itemsAtEnd = (part: string): string[] =>
  /<h3(?!\w)/i.test(part)
    ? []
    : itemsIn(part).flatMap(({ text }) =>
        /^[「“"][^」”"]{1,99}[」”"]\s?(?:写成|漏抄|少抄)/.test(text) ? text : [],
      )

/** Without the list for the program, what the check lists for the pupil counts. */
const itemsUnderErrors = (part: string): string[] =>
  part
    .split(/(?=<h3(?!\w))/i)
    .filter((section) => ERROR_HEADING.test(section))
    .flatMap((section) => itemsIn(section).map(({ text }) => text))

const PAGE_HEAD = /<h[1-6]\b[^<>]*>(?:\s|<[^<>]*>){0,4}第\s?(\d{1,2})\s?页/gi

/** The check of each page. One without its heading belongs to the page before. */
export function copyPages(report: string): string[] {
  const heads = [...report.matchAll(PAGE_HEAD)]
  const opening = report.slice(0, heads[0]?.index)
  const pages = new Map(opening.trim() ? [['', opening]] : [])
  heads.forEach(({ 1: place = '', index }, at) => {
    pages.set(place, (pages.get(place) ?? '') + report.slice(index, heads[at + 1]?.index))
  })
  return [...pages.values()]
}

const linesIn = (html: string) =>
  html
    .split(/<\/(?:p|li|div|td)\s*>|<br\b/i)
    .map(stripBlocks)
    .filter(Boolean)

function isFlawless(page: string): boolean {
  const list = page.search(LIST)
  if (list < 0 || buildCopyErrorsFromReport(page).length > 0) return false
  const sections = page.slice(0, list).split(/(?=<h[1-6](?!\w))/i)
  return sections.every((section) => {
    const body = section.replace(/^<(h[1-6])\b[^<>]*>[^]*?<\/\1\s*>/i, '')
    const isOfErrors = ERROR_HEADING.test(section)
    return linesIn(body).every((line) => (!isOfErrors || saysNothingWrong(line)) && !namesFault(line))
  })
}

/** Whether the check says of every one of so many pages that nothing is wrong there. What it leaves out isn't known. */
export function isCopyFlawless(report: string, photos: number): boolean {
  const pages = copyPages(report)
  return pages.length >= Math.max(1, photos) && pages.every(isFlawless)
}
