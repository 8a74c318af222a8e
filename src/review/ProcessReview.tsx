import type { Assignment } from '../../common/records/assignment'
import { Empty } from '../ui/controls/Empty'

export const ProcessReview = (_props: { assignment: Assignment }) => (
  <Empty title="过程回顾还在准备" text="做好后，这里会讲讲这份作业是怎么完成的。" />
)
