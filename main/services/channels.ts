/*
 * Answers the requests for a connection test and for the list of models, with the settings read
 * anew at each call.
 */
import { handle } from '../ipc/handle'
import { getSettings } from '../settings/store'
import { whyNoKey } from './chatKey'
import { testConnection } from './connectionTest'
import { listModels } from './modelList'
import { speech } from './speech'

export function registerServiceChannels(): void {
  handle('connection:test', () => {
    const settings = getSettings()
    // Without a chat key nothing is tested, not even speech.
    if (!settings.llmApiKey) {
      const message = whyNoKey('llm', '未配置火山方舟 API Key（本地 .env 或设置页填写）')
      return { ok: false, items: [{ name: 'API Key', ok: false, message }] }
    }
    return testConnection(settings, speech)
  })
  handle('models:list', () => listModels(getSettings()))
}
