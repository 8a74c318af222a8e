import { useEffect, useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { bridge } from '../bridge'
import { useDay } from '../assignment/day'

/** The stored record as it is now: from the day's list, or read anew whenever that list was, which follows every change. */
export function useRecord(given: Assignment): Assignment {
  const { id } = given
  const listed = useDay(({ assignments }) => assignments.find((one) => one.id === id))
  const [read, setRead] = useState(given)
  useEffect(() => {
    let last = 0
    return useDay.subscribe(({ assignments }, before) => {
      if (assignments === before.assignments || assignments.some((one) => one.id === id)) return
      const mine = ++last
      bridge.getAssignment(id).then(
        (now) => now && mine === last && setRead(now),
        // The next change reads it again.
        () => {},
      )
    })
  }, [id])
  return listed ?? read
}
