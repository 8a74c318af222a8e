import { showAnswers } from '../practice/print'
import { renderLatex } from '../renderLatex'
import { typesetMath } from './typesetMath'

/** Paper doesn't scroll: a box that does shows everything, and long lines wrap. */
const unrolled = (css: string) =>
  css.replace(
    /(?<![\w-])overflow(?:-[xy])?\s*:[^;{}]{0,60}?\b(?:auto|scroll)\b[^;{}]*/gi,
    'overflow:visible!important;height:auto!important;max-height:none!important;flex-wrap:wrap!important',
  )
const WRAPPED =
  'pre{white-space:pre-wrap!important}html,body{height:auto!important;overflow:visible!important}body{overflow-wrap:break-word}'

/** The page as it is printed: no script runs there, so the formulas are typeset beforehand. */
export function printDocument(html: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const script of page.querySelectorAll('script')) script.remove()
  if (page.body.dataset.practiceDoc) showAnswers(page)
  for (const style of page.querySelectorAll('style')) style.textContent = unrolled(style.textContent)
  for (const box of page.querySelectorAll('[style]'))
    box.setAttribute('style', unrolled(box.getAttribute('style')!))
  page.head.append(Object.assign(page.createElement('style'), { textContent: WRAPPED }))
  typesetMath(page.body, renderLatex)
  return `<!doctype html>\n${page.documentElement.outerHTML}`
}
