import type { Assignment } from '../../common/records/assignment'
import { isPastDay, ONLY_FIRST_DAY } from '../assignment/starRules'
import { Note } from '../ui/controls/Note'
import { useNow } from '../window/clock'

/** Beside the stars of homework from an earlier day, so that nobody waits for them in vain. */
export const PastStars = ({ assignment }: { assignment: Assignment }) =>
  isPastDay(assignment, useNow()) && <Note data-act="stars-past">这份作业是以前登记的：{ONLY_FIRST_DAY}</Note>
