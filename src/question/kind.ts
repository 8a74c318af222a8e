/** Compares the kind of question that the heading of a report names, such as ‹选择题›, with the titles of the paper. */
import { isPart } from '../../common/lecture/questionNumber'
import { titleOf, type Paper } from './paper/paper'
import type { Place } from './paper/numbers'

const STRANGE = 4

/** How much of the kind is missing in the titles above a place; without end where they name another one. */
export function strangeness(paper: Paper, place: Place, kind: string): number {
  if (!kind) return 0
  let best = 0
  for (let outer: Place | undefined = place; outer; outer = outer.outer) {
    if (!isPart(outer)) continue
    const title = titleOf(paper, outer)
    if (isOtherForm(kind, title)) return Infinity
    best = Math.max(best, kindness(kind, title))
  }
  return STRANGE * (1 - best)
}

/** Whether none of the titles has anything of the kind. */
export const isStrange = (paper: Paper, place: Place, kind: string): boolean =>
  strangeness(paper, place, kind) >= STRANGE

const formsIn = (text: string): string[] => text.replace(/完[形型]填空/g, '').match(/选择|填空|判断/g) ?? []

/** No question to fill in is a choice. */
function isOtherForm(kind: string, title: string): boolean {
  const forms = formsIn(title)
  const meant = formsIn(kind)
  return forms.length > 0 && meant.length > 0 && !meant.some((form) => forms.includes(form))
}

/** How well a title bears the word for a kind, from 0 to 1. */
function kindness(kind: string, title: string): number {
  const signs = [...new Set(kind.replace(/[\s题第单项小]/g, ''))]
  if (signs.length === 0) return 0
  const shared = signs.filter((sign) => title.includes(sign)).length / signs.length
  return !kind.includes('非') && title.includes('非') ? shared / 2 : shared
}
