// The stand-in services of the tests, as a person meets them who has no keys yet.
import { startChatService } from '../../test/services/chat'
import { startModelConfigService } from '../../test/services/modelConfig'

export async function startServices() {
  // Replies arrive at a reading pace, as from a real model.
  const [chat, modelConfig] = await Promise.all([
    startChatService({ everyMs: 20 }),
    startModelConfigService(),
  ])
  return {
    settings: { llmBaseUrl: `${chat.url}/api/v3`, llmApiKey: 'try' },
    env: { CLOUD_API_BASE: modelConfig.url },
  }
}
