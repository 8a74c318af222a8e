import type { AssignTypeEntry, AutoExecConfig } from './assignment'
import type { PriceTable } from './ledger'

export type Stage = 'primary' | 'junior' | 'senior'
export type ThinkEffort = 'low' | 'medium' | 'high'

/** The model slots that have a thinking switch and an effort of their own. */
export type ThinkSlot = 'llm' | 'llmFast' | 'llmDeep' | 'llmJudge' | 'vision' | 'visionExtract' | 'visionStem'

/** The model configuration of one school stage. An id that is blank after trimming is not set. */
export interface ModelSlots {
  llm: string
  llmDeep: string
  llmFast: string
  vision: string
  visionExtract: string
  visionStem: string
  asr: string
  tts: string
  thinkLlm: boolean
  thinkLlmFast: boolean
  thinkLlmDeep: boolean
  thinkVision: boolean
  thinkVisionExtract: boolean
  thinkVisionStem: boolean
  llmJudge: string
  thinkLlmJudge: boolean
  effortLlm: ThinkEffort
  effortLlmFast: ThinkEffort
  effortLlmDeep: ThinkEffort
  effortLlmJudge: ThinkEffort
  effortVision: ThinkEffort
  effortVisionExtract: ThinkEffort
  effortVisionStem: ThinkEffort
}

export type ModelStages = Record<Stage, ModelSlots>

export type QuarterTurn = 0 | 90 | 180 | 270

export interface CameraView {
  /** Device ids belong to one machine; empty means the system's default camera. */
  deviceId: string
  mirrored: boolean
  flipV: boolean
  rotate: QuarterTurn
  /** Turn given to each photo after capture. */
  afterRotate: QuarterTurn
}

export interface RewardSettings {
  /** Stars that one spin of the wheel costs. */
  costStars: number
  prizes: string[]
}

/** The outside homework-marking service. */
export interface HomeworkSettings {
  botId: string
  apiKey: string
  baseUrl?: string
}

/** What one assignment type shows and asks for; the lists hold the keys of the board's tables. */
export interface TypeFeatureSet {
  tabs: string[]
  companion: string[]
  knowledge: string[]
  lesson: string[]
  doneQuiz?: boolean
  doneSummary?: boolean
  uploads?: string[]
  sendParent: boolean
}

/** One of the user's own questions of the learning report; `days` 0 means all time. */
export interface ReportPreset {
  id: string
  label: string
  question: string
  days: number
  group: string
}

/** Stamp of the last successful pull of the recommended models. */
export interface ModelsFromCloud {
  stage: Stage
  applied: Partial<Record<Stage, number>>
  at: number
}

/** Every choice made once for the whole machine, as all readers see it. */
export interface AppSettings {
  /** Retired with an earlier provider; always empty. */
  baseUrl: string
  apiKey: string
  llmBaseUrl: string
  llmApiKey: string
  voiceApiKey: string
  providerV: number
  /** The slots of the current stage: always the entry of `modelStages` for `stage`. */
  models: ModelSlots
  stage: Stage
  modelStages: ModelStages
  ttsVoice: string
  autostart: boolean
  nickname: string
  /** Overrides by prompt id; an id without an entry uses the default text. */
  prompts: Record<string, string>
  camera: CameraView
  autoExec: AutoExecConfig
  reward: RewardSettings
  assignTypes: AssignTypeEntry[]
  homework: HomeworkSettings
  typeFeatures?: Record<string, TypeFeatureSet>
  subjects?: string[]
  reportPresets?: ReportPreset[]
  prices?: PriceTable
  modelsFromCloud?: ModelsFromCloud
}

/**
 * What a save may carry. Each key replaces the stored value whole, except `models`, whose fields are laid over
 * the slots of the target stage.
 */
export type SettingsPatch = Partial<Omit<AppSettings, 'models' | 'homework' | 'prompts'>> & {
  models?: Partial<ModelSlots>
  homework?: Partial<HomeworkSettings>
  /** An empty map, or null, removes every override. */
  prompts?: Record<string, string> | null
}

export interface ConnectionTestItem {
  name: string
  ok: boolean
  message: string
}

export interface ConnectionTestResult {
  /** True when every item is. */
  ok: boolean
  items: ConnectionTestItem[]
}

export interface ModelChoice {
  id: string
  name: string
}

export type ModelListResult =
  | { ok: true; models: ModelChoice[]; hidden: number; cached: boolean }
  | { ok: false; models: []; error: string }

export interface ModelSyncResult {
  ok: boolean
  changed: boolean
  stage: string
  /** The service's version, as it sent it. */
  version?: unknown
  diff?: Partial<Record<keyof ModelSlots, { from: string; to: string }>>
  error?: string
}

export type MessagePart =
  { type: 'text'; text: string } | { type: 'image_url'; image_url: { /** A data URL. */ url: string } }

/** One message of a chat with a model. */
export interface ModelMessage {
  role: 'system' | 'user' | 'assistant'
  content: string | MessagePart[]
}
