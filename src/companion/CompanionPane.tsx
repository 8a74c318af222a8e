import type { Assignment } from '../../common/records/assignment'
import { Empty } from '../ui/controls/Empty'

export const CompanionPane = (_props: { assignment: Assignment }) => (
  <Empty title="陪做作业还在准备" text="做好后，就能在这里选一种方式开始。" />
)
