import type { Assignment } from '../../common/records/assignment'
import { Empty } from '../ui/controls/Empty'

export const MarkPane = (_props: { assignment: Assignment }) => (
  <Empty title="卷面快批还在准备" text="做好后，这里会对着照片逐题说明对错。" />
)
