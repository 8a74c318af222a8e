import type { Assignment } from '../../common/records/assignment'
import { useWorkOn } from '../assignment/products'
import { assignmentStars } from '../assignment/starRules'
import { useNow } from '../window/clock'
import { useWrongBook } from './items'

/** The stars of an assignment; nothing until the wrong items have come, without which there are too many or too few. */
export function useAssignmentStars(assignment: Assignment): number[] | undefined {
  const { items, loaded } = useWrongBook()
  const now = useNow()
  const isChecking = !!useWorkOn(assignment, 'report')
  return loaded ? assignmentStars(assignment, items, now, isChecking) : undefined
}
