import { tabName } from '../../common/names'
import type { Assignment } from '../../common/records/assignment'
import { noteOperation } from '../window/operationLog'
import type { TabKey } from './boardHost'

/** Notes that the pupil opened a tab of a homework, which tells later what he has looked at. */
export const noteTab = (assignment: Pick<Assignment, 'id' | 'title' | 'subject'>, tab: TabKey): void =>
  noteOperation({ action: 'nav.tab', detail: tabName(tab, 'other'), assignment })
