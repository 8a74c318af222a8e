export type OpResult = 'ok' | 'partial' | 'fail'
export type OpTrigger = 'auto' | 'manual' | 'regen' | 'unknown'

/** One entry of the operation log. */
export interface OpEntry {
  id: string
  at: number
  action: string
  result: OpResult
  trigger: OpTrigger
  assignmentId?: string
  assignmentTitle?: string
  subject?: string
  detail?: string
}

/** A look at a page, which is no work. */
export const isPageView = ({ action }: Pick<OpEntry, 'action'>): boolean => !!action?.startsWith('nav.')

/** The log for whoever counts it: most of its entries are looks at pages, of which only the time matters. */
export interface CountedOperations {
  operations: OpEntry[]
  views: number[]
}

/** An entry as its writer hands it in: the log adds the id and the time when they are missing. */
export type OpInput = Omit<OpEntry, 'id' | 'at'> & { id?: string; at?: number }

export type TokenKind = 'text' | 'vision' | 'voice-asr' | 'voice-tts' | 'homework-mark'

/** One call to a model or speech service. */
export interface TokenEntry {
  id: string
  ts: number
  kind: TokenKind
  capability: string
  provider: string
  model: string
  thinking?: 'enabled' | 'disabled'
  reasoningEffort?: string
  promptTokens: number | null
  completionTokens: number | null
  totalTokens: number | null
  latencyMs: number
  success: boolean
  error?: string
  audioSeconds?: number
  chars?: number
}

export type TokenInput = Omit<TokenEntry, 'id'> & { id?: string }

export interface ModelPrice {
  inputPerMillion: number
  outputPerMillion: number
}

export interface VoicePrice {
  unit: string
  pricePerUnit: number
}

/** Prices in yuan. */
export interface PriceTable {
  models: Record<string, ModelPrice>
  defaultModel: ModelPrice
  homeworkMark?: ModelPrice
  voice: { asr: VoicePrice; tts: VoicePrice }
}

export interface TokenQueryOpts {
  kind?: TokenKind | null
  capability?: string | null
  success?: boolean | null
  fromTs?: number | null
  toTs?: number | null
  page?: number
  pageSize?: number
}

export interface TokenGroup {
  calls: number
  tokens: number
  cost: number
}

export interface TokenSummary {
  totalCalls: number
  successCalls: number
  failedCalls: number
  totalTokens: number
  totalPromptTokens: number
  totalCompletionTokens: number
  totalCost: number
  byKind: Record<string, TokenGroup>
  byCapability: Record<string, TokenGroup>
  byModel: Record<string, TokenGroup>
  firstTs: number | null
  lastTs: number | null
}

export interface PricedTokenEntry extends TokenEntry {
  cost: number
  inPrice: number | null
  outPrice: number | null
  voicePriceText: string | null
}

export interface TokenQueryResult {
  entries: PricedTokenEntry[]
  total: number
  page: number
  pageSize: number
  summary: TokenSummary
  capabilities: string[]
}
