import type { ReportSession, Said } from '../../common/records/conversation'
import { inDataRoot } from '../base/dataRoot'
import { loadSession, saveSession, sessionTimes } from './sessionFile'

export const reportPath = () => inDataRoot('report', 'ask.json')

/** The questions beside the learning report: one dialogue for the pupil's whole history. */
export function loadReportSession(): ReportSession | null {
  const read = loadSession(reportPath(), {
    odd: '[store] report 存档结构异常，按无记录处理',
    damaged: '[store] report 存档解析失败：',
  })
  return read.state === 'ok' ? { id: 'report', ...sessionTimes(read.value) } : null
}

export const saveReportSession = (session: Said<ReportSession>): Promise<void> =>
  saveSession(reportPath(), { id: 'report', ...sessionTimes(session) }, session)
