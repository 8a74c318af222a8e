import { useEffect, useState } from 'react'
import type { Assignment } from '../../common/records/assignment'
import { readAssignment } from '../assignment/stored'
import { useDay } from '../assignment/day'
import { keepReading } from '../window/keepReading'

/** The stored record as it is now: from the day's list, or read anew whenever that list was, which follows every change. */
export function useRecord(given: Assignment): Assignment {
  const { id } = given
  const listed = useDay(({ assignments }) => assignments.find((one) => one.id === id))
  const [read, setRead] = useState(given)
  useEffect(() => {
    const reading = keepReading({
      what: '作业',
      read: () => readAssignment(id),
      take: (now) => now && setRead(now),
    })
    const end = useDay.subscribe(({ assignments }, before) => {
      if (assignments !== before.assignments && !assignments.some((one) => one.id === id))
        void reading.refresh()
    })
    return () => {
      end()
      reading.stop()
    }
  }, [id])
  return listed ?? read
}
