import { useEffect, useEffectEvent, useRef } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { noteOperation } from '../window/operationLog'
import { useHere } from '../ui/layers/here'

/**
 * Opening a page that is still empty is no look at what it will hold. Who has it open when that arrives sees it all the
 * same, and who was in another room by then does so when he comes back.
 */
export function useNoteArrival(assignment: Assignment, page: string, isThere: boolean): void {
  const here = useHere()
  const waiting = useRef('')
  const note = useEffectEvent(() => noteOperation({ action: 'nav.tab', detail: page, assignment }))
  useEffect(() => {
    if (!isThere) waiting.current = page
    else if (here && waiting.current === page) {
      waiting.current = ''
      note()
    }
  }, [page, isThere, here])
}
