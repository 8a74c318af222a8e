// All stand-in services at once, and the settings that lead the application to them.
import { newWorksheet } from '../samples/fromParents'
import { startChatService } from './chat'
import { startMarkingService } from './marking'
import { startModelConfigService } from './modelConfig'
import { startParentService } from './parents'
import { startSpeechService } from './speech'

/** `everyMs` is the pause between two pieces of a reply: 20 ms reads like a real model, 0 is for tests. */
export async function startServices(everyMs = 0) {
  const [chat, marking, modelConfig, speech, parents] = await Promise.all([
    startChatService({ everyMs }),
    startMarkingService(),
    startModelConfigService(),
    startSpeechService(),
    startParentService({ lively: everyMs > 0 }),
  ])
  // Somebody who tries the application out sees a file arrive.
  if (everyMs > 0) setTimeout(() => void newWorksheet().then(parents.send), 20_000).unref()
  return {
    chat,
    marking,
    modelConfig,
    speech,
    parents,
    settings: {
      nickname: '小满',
      stage: 'junior',
      llmBaseUrl: `${chat.url}/api/v3`,
      llmApiKey: 'try',
      voiceApiKey: 'try',
      homework: { botId: 'try', apiKey: 'try', baseUrl: marking.markUrl },
      reward: { costStars: 10, prizes: ['周末看一场电影', '多玩半小时', '选一次晚饭', '一本新书'] },
    },
    env: { CLOUD_API_BASE: modelConfig.url, SPEECH_SERVICE: speech.url, PARENT_API_BASE: parents.apiBase },
    close: () => Promise.all([chat, marking, modelConfig, speech, parents].map((service) => service.close())),
  }
}

export type Services = Awaited<ReturnType<typeof startServices>>
