import { escapeHtml } from '../../common/text/escapeHtml'

const POLICY =
  '<meta http-equiv="Content-Security-Policy" content="' +
  `default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">`

/** Attribute values may hold a ">", so they are skipped whole. */
const startTag = (name: string) => new RegExp(`<${name}(?=[\\s/>])(?:"[^"]*"|'[^']*'|[^'">])*>`, 'i')
const HEAD = startTag('head')
const HTML = startTag('html')

/**
 * Puts the policy into a document that is to be printed: no script, nothing from outside. It counts only among
 * the first children of the head. Of several titles the first one counts, too.
 */
export function withPrintHead(html: string, title: string): string {
  const head = `${POLICY}<title>${escapeHtml(title)}</title>`
  const after = (tag: RegExp, text: string) => html.replace(tag, (found) => found + text)
  if (HEAD.test(html)) return after(HEAD, head)
  if (HTML.test(html)) return after(HTML, `<head>${head}</head>`)
  return `<!doctype html><html><head><meta charset="utf-8">${head}</head><body>${html}</body></html>`
}
