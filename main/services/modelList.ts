import { BUTTONS } from '../../common/names'
import type { AppSettings, ModelChoice, ModelListResult } from '../../common/records/settings'
import { errorText, logLine } from '../base/log'
import { DEFAULT_LLM_BASE_URL } from '../settings/defaults'
import { answerLimit } from './answerLimit'
import { whyNoKey } from './chatKey'
import { SiliconFlowClient, type ModelEntry } from './llmClient'

const MODEL_LIST_TTL_MS = 10 * 60 * 1000

/** One answer for the whole process; another key or address gives another cache key and misses. */
let modelListCache: { key: string; at: number; models: ModelChoice[]; hidden: number } | null = null

type Credentials = Pick<AppSettings, 'llmBaseUrl' | 'llmApiKey'>

function listArkModels({ llmBaseUrl, llmApiKey }: Credentials): Promise<ModelEntry[]> {
  const client = new SiliconFlowClient(llmBaseUrl.trim() || DEFAULT_LLM_BASE_URL, llmApiKey.trim())
  return answerLimit()((signal) => client.listModelEntries(signal))
}

/** The models that the account has opened, for the settings dialog. Never fails. */
export async function listModels(settings: Credentials): Promise<ModelListResult> {
  const apiKey = settings.llmApiKey.trim()
  if (!apiKey) {
    const missing = `还没填火山方舟 API Key——填好保存后再点「${BUTTONS.readModels}」`
    return { ok: false, models: [], error: whyNoKey('llm', missing) }
  }
  const key = `${settings.llmBaseUrl.trim()}|${apiKey.slice(-8)}`
  if (modelListCache?.key === key && performance.now() - modelListCache.at < MODEL_LIST_TTL_MS) {
    const { models, hidden } = modelListCache
    return { ok: true, models, hidden, cached: true }
  }
  try {
    const entries = await listArkModels(settings)
    // A model that is not opened answers 404; services that report no status list what they have.
    const open = entries.filter(({ status }) => status === '' || status === 'active')
    const models = open.map(({ id, name }) => ({ id, name })).sort((a, b) => a.id.localeCompare(b.id))
    const hidden = entries.length - open.length
    modelListCache = { key, at: performance.now(), models, hidden }
    logLine(
      'settings',
      `模型目录 ${models.length} 个可用${hidden > 0 ? `（另 ${hidden} 个未开通，已隐藏）` : ''}`,
    )
    return { ok: true, models, hidden, cached: false }
  } catch (error) {
    const message = errorText(error)
    logLine('settings', `模型目录读取失败：${message.slice(0, 200)}`)
    return { ok: false, models: [], error: `读取模型目录失败：${message.slice(0, 160)}` }
  }
}
