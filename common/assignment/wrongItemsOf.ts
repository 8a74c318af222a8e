import type { Assignment } from '../records/assignment'
import type { WrongItem } from '../records/study'

/** The wrong items of an assignment, of which older ones don't know by name. */
export const wrongItemsOf = <T extends Pick<WrongItem, 'id' | 'assignmentId'>>(
  { id, wrongItemIds }: Pick<Assignment, 'id' | 'wrongItemIds'>,
  all: readonly T[],
): T[] =>
  all.filter((item) => (wrongItemIds?.length ? wrongItemIds.includes(item.id) : item.assignmentId === id))
