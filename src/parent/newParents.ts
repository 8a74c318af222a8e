/** Which parents have had everything that there was to tell when they were bound. */
import type { BoundParent } from '../../common/records/parent'

const GREETED = 'parents-greeted'

const marksOf = (parents: readonly BoundParent[]) =>
  parents.map(({ who, createdAt }) => `${createdAt} ${who}`)

export function hasNewParent(parents: readonly BoundParent[]): boolean {
  const greeted = (localStorage.getItem(GREETED) ?? '').split('\n')
  return marksOf(parents).some((mark) => !greeted.includes(mark))
}

/** The list is empty until the service has been asked, which makes nobody new. */
export function greetParents(parents: readonly BoundParent[]): void {
  if (parents.length) localStorage.setItem(GREETED, marksOf(parents).join('\n'))
}
