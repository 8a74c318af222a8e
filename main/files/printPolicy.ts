const POLICY =
  '<meta http-equiv="Content-Security-Policy" content="' +
  `default-src 'none'; style-src 'unsafe-inline'; img-src data:; font-src data:">`

/** Attribute values may hold a ">", so they are skipped whole. */
const startTag = (name: string) => new RegExp(`<${name}(?=[\\s/>])(?:"[^"]*"|'[^']*'|[^'">])*>`, 'i')
const HEAD = startTag('head')
const HTML = startTag('html')

/**
 * Puts the policy into a document that is to be printed: no script, nothing from outside. It counts only among
 * the first children of the head.
 */
export function withPrintCsp(html: string): string {
  const after = (tag: RegExp, text: string) => html.replace(tag, (found) => found + text)
  if (HEAD.test(html)) return after(HEAD, POLICY)
  if (HTML.test(html)) return after(HTML, `<head>${POLICY}</head>`)
  return `<!doctype html><html><head><meta charset="utf-8">${POLICY}</head><body>${html}</body></html>`
}
