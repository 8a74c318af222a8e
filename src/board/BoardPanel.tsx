import type { Assignment } from '../../common/records/assignment'
import { titleOrHeading } from '../assignment/display'
import { Empty } from '../ui/controls/Empty'

/** The lesson of one assignment beside the day column. */
export const BoardPanel = ({ assignment }: { assignment: Assignment }) => (
  <Empty
    title={titleOrHeading(assignment)}
    text="这份作业的讲解、批改和练习页面还在准备，做好后会直接出现在这里。"
  />
)
