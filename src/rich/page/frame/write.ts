/**
 * The browser's own `document.write` makes shadow trees too, and ends a page that has loaded. In its place another
 * document reads what is written, and its elements come here: one call may open an element and the next one close it.
 */

const TABLE = /^T(?:ABLE|BODY|HEAD|R)$/
// The page may replace these later on, and what functions are called with.
const writeTo = Function.prototype.call.bind(Document.prototype.write) as (
  page: Document,
  text: string,
) => void
const create = document.implementation.createHTMLDocument.bind(document.implementation)
let reader: { script: Element | null; page: Document; place: Element } | undefined

const begin = (script: Element | null) => {
  const page = create()
  // Rows and cells are read in a table only.
  let around = ''
  let at = script?.parentElement
  while (at && TABLE.test(at.tagName)) {
    around = `<${at.tagName}>${around}`
    at = at.parentElement
  }
  writeTo(page, `<body>${around}`)
  // Who writes later on writes a new page.
  if (!script) document.body.replaceChildren()
  return { script, page, place: [...page.querySelectorAll('*')].at(-1)! }
}
const write = (...texts: unknown[]) => {
  const script = document.currentScript
  if (reader?.script !== script) reader = undefined
  reader ??= begin(script)
  writeTo(reader.page, texts.join(''))
  const written = reader.place.childNodes
  if (script) script.before(...written)
  else document.body.append(...written)
}
Object.assign(Document.prototype, {
  write,
  writeln: (...texts: unknown[]) => write(...texts, '\n'),
  open: () => document,
  close: () => (reader = undefined),
})
