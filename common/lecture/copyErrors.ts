import { upToLastEnd } from '../text/markup'
import { stripBlocks, stripTags } from './html'

/** Reads the check of copied text: one part for each page, with the errors listed for the program at its end. */

export const COPY_ERRORS_MAX = 50

const FAULT = '(?:错误|错别字|错字|错处|问题|漏项|漏抄|书写不规范|不规范)'
/** An item that only says that there is nothing, as opposed to an error about such a word. */
const NO_ERROR = new RegExp(
  `^[（(【\\s]{0,9}(?:(?:本页|这一?页|全文|整页|本次)(?:抄写|内容|书写)?\\s?)?(?:` +
    `(?:暂?无|没有?|未|并无)(?:发现|见|找到|看到)?(?:任何|明显)?的?(?:抄写|书写)?(?:${FAULT}(?:(?:[、，,]|和|或|以及)${FAULT}){0,4})?(?:之处|的?地方)?|` +
    `(?:全部|完全)?正确|全对|none|n/a|no errors?)(?:[，,。；;][^「“"→]{0,30})?[。.！!）)】\\s]{0,9}$`,
  'i',
)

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
    .filter((text) => text && !NO_ERROR.test(text))
    .map(withOmission)
    .slice(0, COPY_ERRORS_MAX)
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

const FAULT_SAID = new RegExp(
  [
    '→|(?:写|拼|抄|当)成|成了「|[写抄拼]错|错[写抄成]|弄?混了|颠倒|应(?:该|当)?(?:是|为|写|改)|[一两二三四五六七八九十几\\d]\\s?处',
    '漏[了抄写掉]|[少缺丢][了抄写]|缺少|多[写抄]|忘[了记]|没有?(?:空|[写抄]完)',
    '涂改|潦草|歪|不(?:够|太)?(?:工整|整洁|规范|端正)|封了?口',
    '看不清|没法|无法|太暗|模糊|挡住',
    '订正|改(?:正|过来|一下)|需要改|要注意|记得把|基本|个别|只[写抄]|但|不过|只是|可惜',
  ].join('|'),
  'g',
)
const DENIED = /(?:没有?|未|无|不需?要|不用|不必|别|避免|防止)[^，,]{0,8}$/
const DENIED_AFTER = /^[^，,]{0,8}[都也](?:没|无)/

/** Whether a sentence speaks of a mistake, and not of its absence. */
const namesFault = (sentence: string): boolean =>
  [...sentence.matchAll(FAULT_SAID)].some(
    ({ 0: said, index }) =>
      !DENIED.test(sentence.slice(Math.max(0, index - 12), index)) &&
      !DENIED_AFTER.test(sentence.slice(index + said.length, index + said.length + 12)),
  )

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
    return linesIn(body).every(
      (line) =>
        (!isOfErrors || line.split(/[，,。；;]/).some((part) => NO_ERROR.test(part))) &&
        !line.split(/[。！!；;]/).some(namesFault),
    )
  })
}

/** Whether the check says of every one of so many pages that nothing is wrong there. What it leaves out isn't known. */
export function isCopyFlawless(report: string, photos: number): boolean {
  const pages = copyPages(report)
  return pages.length >= Math.max(1, photos) && pages.every(isFlawless)
}
