import { DEFAULT_AUTO_EXEC, DEFAULT_TYPE_LABELS, TYPE_CODES } from '../../common/assignment/types'
import type { AppSettings, ModelSlots, ModelStages } from '../../common/records/settings'
import { eachStage } from '../../common/settings/normalize'
import { DEFAULT_REWARD } from '../../common/settings/reward'
import { chatService } from '../../resources/build-settings.json'
import type { PromptId } from '../prompts/catalog'
import { COMPANION_TUTOR_SHIPPED } from '../prompts/texts/companion'

/** The chat provider's OpenAI-compatible endpoint, as the build sets it. */
export const DEFAULT_LLM_BASE_URL = chatService

/**
 * Structure of the record. 1: every model on an earlier provider; 2: chat on the current one; 3: everything on
 * the current one; 4: a speech key of its own.
 */
export const PROVIDER_VERSION = 4

/** Older records name models and a voice that the current provider refuses. */
export function namesOldModels(record: { providerV?: unknown }): boolean {
  return !(Number(record.providerV) >= 3)
}

export const MODEL_LITE = 'doubao-seed-2-1-lite-260915'
const MODEL_PRO = 'doubao-seed-2-1-pro-260915'

const DEFAULT_SLOTS: ModelSlots = {
  llm: MODEL_LITE,
  llmDeep: MODEL_LITE,
  llmFast: MODEL_LITE,
  vision: MODEL_LITE,
  visionExtract: MODEL_LITE,
  visionStem: '',
  asr: 'doubao-seed-asr-2.0',
  tts: 'doubao-seed-tts-2.0',
  thinkLlm: true,
  thinkLlmFast: true,
  thinkLlmDeep: true,
  thinkVision: true,
  thinkVisionExtract: false,
  thinkVisionStem: true,
  llmJudge: MODEL_PRO,
  thinkLlmJudge: true,
  effortLlm: 'high',
  effortLlmFast: 'high',
  effortLlmDeep: 'medium',
  effortLlmJudge: 'medium',
  effortVision: 'high',
  effortVisionExtract: 'low',
  effortVisionStem: 'high',
}

function defaultModelStages(): ModelStages {
  return eachStage(() => ({ ...DEFAULT_SLOTS }))
}

/** Read only: whoever builds a record from it copies what it changes. */
export const DEFAULT_SETTINGS: Omit<AppSettings, 'homework'> = {
  baseUrl: '',
  apiKey: '',
  llmBaseUrl: DEFAULT_LLM_BASE_URL,
  llmApiKey: '',
  voiceApiKey: '',
  providerV: PROVIDER_VERSION,
  models: DEFAULT_SLOTS,
  stage: 'junior',
  modelStages: defaultModelStages(),
  ttsVoice: '',
  autostart: false,
  nickname: '',
  prompts: { 'companion.tutor': COMPANION_TUTOR_SHIPPED } satisfies Partial<Record<PromptId, string>>,
  camera: { deviceId: '', mirrored: false, flipV: false, rotate: 0, afterRotate: 0 },
  autoExec: { ...DEFAULT_AUTO_EXEC },
  reward: DEFAULT_REWARD,
  assignTypes: TYPE_CODES.map((code) => ({ id: code, label: DEFAULT_TYPE_LABELS[code], code })),
}
