/** The transcribed homework and what its places say. */
import { isPart } from '../../../common/lecture/questionNumber'
import { withoutUnderlines } from '../../../common/text/underlined'
import { withoutFurniture } from './furniture'
import type { Place } from './numbers'
import { questionTree } from './tree'
import { isUnnumbered } from './unnumbered'
import { withoutWritten, WRITTEN } from './written'

/** The homework without what was written into it by hand, and its questions. */
export interface Paper {
  printed: string
  places: readonly Place[]
}

let latest: (Paper & { content: string }) | undefined

/** Lists show many questions of one homework after another. */
export function readPaper(content: string): Paper {
  if (latest?.content !== content) {
    const digits = content.replace(/[０-９]/g, (digit) => digit.normalize('NFKC'))
    const printed = withoutFurniture(withoutWritten(digits))
    latest = { content, printed, places: questionTree(printed) }
  }
  return latest
}

/** The first line of a place. */
export const titleOf = ({ printed }: Paper, { text, end }: Place): string =>
  withoutUnderlines(printed.slice(text, Math.min(end, text + 200)).split('\n', 1)[0]!)

/** So much of a question is compared with the report, which speaks of how it begins. */
const COMPARED = 1500

export const textOf = ({ printed }: Paper, { text, end }: Place): string =>
  withoutUnderlines(printed.slice(text, Math.min(end, text + COMPARED))).replaceAll(WRITTEN, ' ')

/** The question around a place, without the parts of the paper. */
export function outermost(place: Place): Place {
  let whole = isUnnumbered(place) ? place.outer! : place
  for (let { outer } = whole; outer && !isPart(outer); outer = outer.outer) whole = outer
  return whole
}

export interface QuestionInContext {
  own: string
  /** What the question says above its parts. */
  stem: string
  /** The titles of the paper's parts above it. */
  titles: string
  /** What those parts give for all of their questions. */
  given: string
}

export const inContext = (paper: Paper, place: Place): QuestionInContext => ({
  own: textOf(paper, place),
  stem: stemOf(paper, place),
  titles: titlesOf(paper, place),
  given: givenFor(paper, place),
})

function stemOf(paper: Paper, place: Place): string {
  const { outer } = place
  if (!outer || (isPart(outer) && !isUnnumbered(place))) return ''
  const end = isUnnumbered(place) ? outer.text + titleOf(paper, outer).length : outer.inner[0]!.start
  return `${stemOf(paper, outer)}${textOf(paper, { ...outer, end: Math.min(end, outer.end) })}\n`
}

function givenFor(paper: Paper, { outer }: Place): string {
  if (!outer) return ''
  const given = isPart(outer) ? textOf(paper, { ...outer, end: outer.inner[0]?.start ?? outer.end }) : ''
  return `${givenFor(paper, outer)}${given}\n`
}

function titlesOf(paper: Paper, { outer }: Place): string {
  return outer ? `${titlesOf(paper, outer)}${titleOf(paper, outer)}\n` : ''
}
