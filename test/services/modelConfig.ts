// Stands in for the maker's service that recommends the models of each school stage.
import type { ModelSlots, Stage } from '../../common/records/settings'
import { sendJson, startService, type Service } from './service'

export interface ModelConfigService extends Service {
  /** What each stage answers. A number in place of a reply is a status with a gateway's HTML page. */
  stages: Record<Stage, unknown>
  /** While true, requests get no answer at all. */
  stall: boolean
}

export const RECOMMENDED: Record<Stage, Partial<ModelSlots>> = {
  primary: { llm: 'doubao-seed-2-1-lite-260915', effortLlm: 'low', effortVision: 'medium' },
  junior: { llm: 'doubao-seed-2-1-lite-260915', effortLlm: 'medium' },
  senior: { llm: 'doubao-seed-2-1-pro-260915', effortLlm: 'high' },
}

export async function startModelConfigService(): Promise<ModelConfigService> {
  const reply = (stage: Stage) => ({ ok: true, stage, version: 1, models: RECOMMENDED[stage] })
  const service = await startService((request, response) => {
    if (state.stall) return
    if (request.path !== '/modelconfig') return sendJson(response, { ok: false, error: '没有这个接口' }, 404)
    const answer = state.stages[request.query.get('stage') as Stage]
    if (typeof answer === 'number') {
      response.writeHead(answer, { 'Content-Type': 'text/html' })
      response.end(`<html><body><h1>${answer}</h1></body></html>`)
    } else {
      sendJson(response, answer ?? { ok: false, error: '服务端没有这个学段的配置' }, answer ? 200 : 404)
    }
  })
  const state: ModelConfigService = Object.assign(service, {
    stages: { primary: reply('primary'), junior: reply('junior'), senior: reply('senior') },
    stall: false,
  })
  return state
}
