/** Which part of a tab is on the screen, from what the pupil chose there and what there is to choose. */
import { textChangedAt } from '../../common/assignment/ownText'
import type { Assignment } from '../../common/records/assignment'
import { KNOWLEDGE_VARIANTS, typeFeatureIds, type TypeFeatures } from '../assignment/features'

export const knowledgeParts = (features: TypeFeatures, type: string) => {
  const ids = typeFeatureIds(features, type)
  return KNOWLEDGE_VARIANTS.filter(({ id }) => ids.has(id))
}

/** The list, where it is the only thing that was made; else the map. */
export const firstKnowledge = ({ board }: Pick<Assignment, 'board'>): string =>
  !board?.knowledgeMap?.trim() && board?.previewBrief?.trim() ? 'preview' : 'map'

export const shownKnowledge = (parts: readonly { key: string }[], picked: string): string =>
  parts.some(({ key }) => key === picked) ? picked : (parts[0]?.key ?? picked)

/** Whether the map or the list was made from an earlier text: of a message from the class, until the sheet came. */
export const isKnowledgeOutdated = (assignment: Assignment): boolean => {
  const { knowledgeMap, previewBrief, generatedAt } = assignment.board ?? {}
  return (
    !!(knowledgeMap?.trim() || previewBrief?.trim()) && textChangedAt(assignment) > (generatedAt || Infinity)
  )
}

export type LessonView = 'mark' | 'detail'

/** There is nothing to mark before the answers are there. */
export const shownLesson = (
  features: TypeFeatures,
  { type, images }: Pick<Assignment, 'type' | 'images'>,
  picked: LessonView,
): LessonView =>
  images.after.length > 0 && typeFeatureIds(features, type).has('var:homeworkMark') ? picked : 'detail'
