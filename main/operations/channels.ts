import { logLine } from '../base/log'
import { handle } from '../ipc/handle'
import { ops, setAbortReason, STOPPED, stopByReqIds } from './ops'

export function registerOperationChannels(): void {
  handle('chat:stop', (_from, reqIds) => {
    setAbortReason(STOPPED)
    const hit = stopByReqIds(reqIds)
    const named = Boolean(reqIds?.length)
    logLine(
      'chat',
      named && hit === 0
        ? `chat:stop 未命中（reqIds=${reqIds!.join(',')}）`
        : `chat:stop 命中 ${hit} 个在途请求${named ? '（按 reqId）' : '（全部非分析）'}`,
    )
    return true
  })

  handle('chat:stop-all', () => {
    setAbortReason(STOPPED)
    const analysis = ops.analysisSize
    const hit = ops.abortAll()
    logLine('chat', `chat:stop-all 命中 ${hit} 个在途请求（含分析域 ${analysis} 个）`)
    return true
  })

  handle('analysis:stop', () => {
    setAbortReason('已取消后台分析任务')
    logLine('analysis', `analysis:stop 命中 ${ops.abortAnalysis()} 个在途任务`)
    return true
  })
}
