import { HEADING_START, stripBlocks, stripTags } from './html'

/** Reads the check of copied text: one part for each page, with the errors listed for the program at its end. */

export const COPY_ERRORS_MAX = 50

const LIST = /<ul\b[^<>]*\bdata-copy-errors\b[^]*?(?:<\/ul\s*>|$)/gi
const MARKED = /<li\b[^<>]*\bdata-err\b[^<>]*>((?:[^<]|<(?!h2|li\b))*?)<\/li\s*>/gi
const NO = '(?:暂?无|没有?|未)(?:发现|看到|见|出现|任何|明显|抄写)*'
/** 无, 没有发现错误 */
const NONE = new RegExp(
  String.raw`^\P{L}*(?:本页|抄写)?${NO}(?:错误?|误|错别字|错字|漏项|漏抄|问题)?\P{L}*$`,
  'u',
)
/** 「舞」写成「舞」（错别字）; with 少了一横 behind it, no sign can be typed for what was written. */
const SAME = /^「(.+)」\s?写成\s?「\1」(?:（(?:错别字|漏项|明显不规范)）)?$/

/** The errors that the check of copied text lists for the program, in their order. */
export function buildCopyErrorsFromReport(reportHtml: string | null | undefined): string[] {
  // Some models mark the list and not its items.
  const report = (reportHtml ?? '').replace(LIST, (list) => list.replace(/<li\b/gi, '<li data-err'))
  return [...report.matchAll(MARKED)]
    .map(([, item = '']) => stripTags(item))
    .filter((text) => text && !NONE.test(text) && !SAME.test(text))
    .slice(0, COPY_ERRORS_MAX)
}

/** The list ends the check of a page, also where it is empty: without it, the page isn't whole. Some mark its items only. */
export const hasErrorList = (page: string): boolean => page.search(LIST) >= 0 || page.search(MARKED) >= 0

const PAGE_HEAD = new RegExp(String.raw`${HEADING_START}第\s?(\d{1,2})\s?页`, 'giu')

/** The check of each page. One without its heading belongs to the page before; a style or a title above them is none. */
export function copyPages(report: string): string[] {
  const heads = [...report.matchAll(PAGE_HEAD)]
  const opening = report.slice(0, heads[0]?.index)
  const pages = new Map(hasErrorList(opening) ? [['', opening]] : [])
  heads.forEach(({ 1: place = '', index }, at) => {
    pages.set(place, (pages.get(place) ?? '') + report.slice(index, heads[at + 1]?.index))
  })
  return [...pages.values()]
}

/** What the check says further up of omissions where there are none, and of what it can't read or found miswritten. */
const NO_OMISSION = new RegExp(String.raw`${NO}[遗缺]?漏|漏项[^\p{L}「]*${NO}(?![\p{L}，])`, 'u')
const DOUBT = /看不清〕|→/

const isFlawless = (page: string) =>
  hasErrorList(page) &&
  buildCopyErrorsFromReport(page).length === 0 &&
  NO_OMISSION.test(stripBlocks(page)) &&
  !DOUBT.test(page)

/** Whether the check lists no error for any of so many pages. Without its list, nothing is known of a page. */
export function isCopyFlawless(report: string, photos: number): boolean {
  const pages = copyPages(report)
  return pages.length >= Math.max(1, photos) && pages.every(isFlawless)
}
