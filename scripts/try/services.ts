// The stand-in services of the tests, as a person meets them who has no keys yet.
import { startChatService } from '../../test/services/chat'
import { startMarkingService } from '../../test/services/marking'
import { startModelConfigService } from '../../test/services/modelConfig'
import { startSpeechService } from '../../test/services/speech'

export async function startServices() {
  // Replies arrive at a reading pace, as from a real model.
  const [chat, marking, modelConfig, speech] = await Promise.all([
    startChatService({ everyMs: 20 }),
    startMarkingService(),
    startModelConfigService(),
    startSpeechService(),
  ])
  chat.when('作业复核老师', REVIEW)
  return {
    settings: {
      llmBaseUrl: `${chat.url}/api/v3`,
      llmApiKey: 'try',
      voiceApiKey: 'try',
      homework: { botId: 'try', apiKey: 'try', baseUrl: marking.markUrl },
    },
    env: { CLOUD_API_BASE: modelConfig.url, SPEECH_SERVICE: speech.url },
  }
}

/** A second look at one marked question. */
const REVIEW = JSON.stringify({
  solve: '两条直角边是 $3$ 和 $4$，所以斜边是 $\\sqrt{3^2+4^2}=5$。\n\n答：$5$ cm。',
  answerDiff: false,
  blocks: [
    {
      i: 0,
      correct: false,
      reason: '我算出的是 5 cm，学生写的是 7 cm',
      wrongAt: '求斜边时把两条直角边直接相加了',
      whyWrong: '忘了勾股定理里先平方再相加',
    },
  ],
})
