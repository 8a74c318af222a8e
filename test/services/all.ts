// All stand-in services at once, and the settings that lead the application to them.
import { startChatService } from './chat'
import { startMarkingService } from './marking'
import { startModelConfigService } from './modelConfig'
import { startSpeechService } from './speech'

/** `everyMs` is the pause between two pieces of a reply: 20 ms reads like a real model, 0 is for tests. */
export async function startServices(everyMs = 0) {
  const [chat, marking, modelConfig, speech] = await Promise.all([
    startChatService({ everyMs }),
    startMarkingService(),
    startModelConfigService(),
    startSpeechService(),
  ])
  return {
    chat,
    marking,
    modelConfig,
    speech,
    settings: {
      nickname: '小满',
      stage: 'junior',
      llmBaseUrl: `${chat.url}/api/v3`,
      llmApiKey: 'try',
      voiceApiKey: 'try',
      homework: { botId: 'try', apiKey: 'try', baseUrl: marking.markUrl },
      reward: { costStars: 10, prizes: ['周末看一场电影', '多玩半小时', '选一次晚饭', '一本新书'] },
    },
    env: { CLOUD_API_BASE: modelConfig.url, SPEECH_SERVICE: speech.url },
    close: () => Promise.all([chat, marking, modelConfig, speech].map((service) => service.close())),
  }
}

export type Services = Awaited<ReturnType<typeof startServices>>
