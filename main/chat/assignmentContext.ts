import { todayStr } from '../../common/time/date'
import { addDays } from '../../common/time/days'
import { whenFree } from '../base/busy'
import { errorText, logLine } from '../base/log'
import { loadAssignments, loadUnfinished } from '../store/assignments'
import { loadWrongStates } from '../store/wrongItems'
import { buildAssignmentSummary, EARLIER_DAYS } from './assignSummary'

/** The homework of one day, today's without a date, and what was left before it; a failure only leaves it out. */
export async function assignmentContext(date?: string): Promise<string> {
  try {
    const day = date || todayStr()
    const [listed, unfinished] = await whenFree(() => [
      loadAssignments(day),
      loadUnfinished(addDays(day, -EARLIER_DAYS), day),
    ])
    const wrong = await whenFree(loadWrongStates).catch((error: unknown) => {
      logLine('chat', `作业摘要里没有错题（读取失败）：${errorText(error)}`)
      return undefined
    })
    return buildAssignmentSummary(listed, day, unfinished, wrong)
  } catch (error) {
    logLine('chat', `作业摘要注入跳过（读取失败）：${errorText(error)}`)
    return ''
  }
}
