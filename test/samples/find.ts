// Finds what a request is about by the texts of the samples that stand in it.
import { byHand } from './drawing'
import { PAPERS, SHEETS, type Exercise, type Material, type Paper } from './exercises'

export const PAPER_LIST: Paper[] = Object.values(PAPERS)
export const MATERIALS: Material[] = [...PAPER_LIST, ...Object.values(SHEETS)]

/** Formulas reach a request with or without their marks. */
const bare = (text: string) => byHand(text).replace(/[\s$]/g, '')

export function materialIn(text: string): Material | undefined {
  const content = bare(text)
  return (
    MATERIALS.find(({ title }) => content.includes(bare(title))) ??
    PAPER_LIST.find((paper) => exercisesIn(text, [paper]).length > 0)
  )
}

export interface Numbered extends Exercise {
  no: number
}

/** The questions whose text stands there, in their order. */
export function exercisesIn(text: string, papers = PAPER_LIST): Numbered[] {
  const content = bare(text)
  return papers.flatMap((paper) =>
    paper.pages
      .flat()
      .map((exercise, i) => ({ ...exercise, no: i + 1 }))
      .filter(({ ask }) => content.includes(bare(ask).slice(0, 14))),
  )
}
