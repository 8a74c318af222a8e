import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { loadAssignments, loadUnfinished } from '../store/assignments'
import { buildAssignmentSummary, EARLIER_DAYS } from './assignSummary'

/** The homework of one day, today's without a date, and what was left before it; a failure only leaves it out. */
export async function assignmentContext(date?: string): Promise<string> {
  try {
    const day = date || todayStr()
    const [listed, unfinished] = await whenFree(() => [
      loadAssignments(day),
      loadUnfinished(addDays(day, -EARLIER_DAYS), day),
    ])
    return buildAssignmentSummary(listed, day, unfinished)
  } catch (error) {
    logLine('chat', `作业摘要注入跳过（读取失败）：${errorText(error)}`)
    return ''
  }
}
