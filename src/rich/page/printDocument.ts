import { showAnswers } from '../practice/print'
import { renderLatex } from '../renderLatex'
import { typesetMath } from './frame/math'

/** The page as it is printed: no script runs there, so the formulas are typeset beforehand. */
export function printDocument(html: string): string {
  const page = new DOMParser().parseFromString(html, 'text/html')
  for (const script of page.querySelectorAll('script')) script.remove()
  if (page.body.dataset.practiceDoc) showAnswers(page)
  typesetMath(page.body, renderLatex)
  return `<!doctype html>\n${page.documentElement.outerHTML}`
}
