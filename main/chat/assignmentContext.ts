import { todayStr } from '../../common/time/date'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { loadAssignments } from '../store/assignments'
import { buildAssignmentSummary } from './assignSummary'

/** The homework of one day for a chat turn, today's without a date; a failure only leaves it out. */
export async function assignmentContext(date?: string): Promise<string> {
  try {
    return buildAssignmentSummary(await whenFree(() => loadAssignments(date || todayStr())))
  } catch (error) {
    logLine('chat', `作业摘要注入跳过（读取失败）：${errorText(error)}`)
    return ''
  }
}
