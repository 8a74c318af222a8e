/** What the model gets to see of the page that a question is about. */
import type { Assignment } from '../../common/records/assignment'

export interface PageMaterial {
  key: string
  label: string
  icon: string
  text: string
  fullLength: number
  usedLength: number
  truncated: boolean
  mode: 'full' | 'sections' | 'head'
  picked?: number[]
  sectionCount?: number
  notice: string
}

export const assignmentTextMaterial = (
  _assignment: Assignment,
  _question?: string,
): PageMaterial | undefined => undefined
