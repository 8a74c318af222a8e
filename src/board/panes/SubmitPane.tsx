import type { Assignment } from '../../../common/records/assignment'
import { Empty } from '../../ui/controls/Empty'

export const SubmitPane = (_props: { assignment: Assignment }) => (
  <Empty title="上交页还在准备" text="做好后，就能在这里上传作答照片并确认完成。" />
)
