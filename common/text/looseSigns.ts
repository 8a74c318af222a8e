/**
 * Models write `6<x<10` into their pages, and a browser takes the rest of the sentence for a tag. Tags are written out
 * in Latin letters and closed; any other `<` is a sign of the text.
 */

const NAME = /<\/?([a-z][\w:-]*)(?=[\s/>])/iy
const ATTRIBUTE = /[\s/]*[^\s"'<>=/\u0080-\uffff]+(\s*=\s*(?:"[^"]*"|'[^']*'|[^\s"'<>]+))?/y
const END = /[\s/]*>/y
/** Elements with a name of one letter; other letters stand for numbers. */
const SHORT = 'abgipqsu'
/** What pages often leave open; any other tag has an end tag or an attribute, or is `vector<int>`. */
const MAY_STAY_OPEN =
  /^(?:p|li|d[dt]|t[dhr]|thead|tbody|tfoot|br|hr|img|input|wbr|col|meta|link|html|head|body|div|span|h[1-6]|ul|ol|table|strong|em|section|option|style|script|textarea|title|article|header|footer|main|details|summary|label|button|form|svg|blockquote|pre|code)$/i
/** Their content is no HTML. */
const RAW = /^(?:script|style|textarea)$/i

/** Where the tag ends whose name ends at `from`, or -1 when it is none. */
function tagEnd(html: string, name: string, from: number): number {
  const isShort = name.length === 1
  if (isShort && !SHORT.includes(name.toLowerCase())) return -1
  let end = from
  let quoted = false
  for (;;) {
    END.lastIndex = end
    if (END.test(html)) return END.lastIndex
    ATTRIBUTE.lastIndex = end
    const attribute = ATTRIBUTE.exec(html)
    // "a<b and c>d" says nothing about a bold text; `<p hidden>` does.
    if (!attribute || (isShort && !attribute[1] && attribute[0].trim().length < 5)) {
      // Behind a quoted value it was meant as a tag, whatever is wrong with the rest; browsers end it here too.
      return quoted ? html.indexOf('>', end) + 1 || -1 : -1
    }
    quoted ||= /["']$/.test(attribute[0])
    end = ATTRIBUTE.lastIndex
  }
}

/** The page with `&lt;` for each `<` that opens no whole tag. A half-written tag at the very end stays for its readers. */
export function escapeLooseSigns(html: string): string {
  const lastEnd = html.lastIndexOf('>')
  const lastComment = html.lastIndexOf('-->')
  const lastEnds = new Map<string, number>()
  for (const { 1: name, index } of html.matchAll(/<\/([a-z][\w:-]*)/gi))
    lastEnds.set(name!.toLowerCase(), index)
  let result = ''
  let copied = 0
  for (let at = html.indexOf('<'); at >= 0 && at < lastEnd;) {
    let end = -1
    NAME.lastIndex = at
    const name = NAME.exec(html)?.[1]
    if (name) {
      end = tagEnd(html, name, NAME.lastIndex)
      const isOpen = html[at + 1] !== '/' && !(lastEnds.get(name.toLowerCase())! > at)
      if (end > 0 && isOpen && !MAY_STAY_OPEN.test(name) && !html.slice(at, end).includes('=')) end = -1
      if (end > 0 && RAW.test(name) && html[at + 1] !== '/') {
        const close = html.slice(end).search(new RegExp(`</${name}`, 'i'))
        if (close < 0) break
        end += close
      }
    } else if (html.startsWith('<!--', at) && at < lastComment) end = html.indexOf('-->', at) + 3
    else if (/^<(?:!doctype|\?[a-z])/i.test(html.slice(at, at + 9))) end = at + 1
    if (end < 0) {
      result += `${html.slice(copied, at)}&lt;`
      copied = end = at + 1
    }
    at = html.indexOf('<', end)
  }
  return result + html.slice(copied)
}
