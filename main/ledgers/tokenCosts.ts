/*
 * Works out what recorded model calls cost in yuan and adds them up. The kind of a call decides
 * whether audio seconds, characters or tokens are charged, and a single guarded estimate feeds
 * both the priced entries and the summary. Sums stay unrounded; only the text for speech prices is
 * rounded. The entries passed in are left unchanged.
 */
import type {
  ModelPrice,
  PricedTokenEntry,
  PriceTable,
  TokenEntry,
  TokenGroup,
  TokenSummary,
} from '../../common/records/ledger'

/** Yuan; recognition per minute of audio, synthesis per thousand characters. */
export const DEFAULT_PRICES: PriceTable = {
  models: {
    'doubao-seed-2-1-pro-260915': { inputPerMillion: 6, outputPerMillion: 30 },
    'doubao-seed-2-1-lite-260915': { inputPerMillion: 0.8, outputPerMillion: 2.7 },
  },
  defaultModel: { inputPerMillion: 6, outputPerMillion: 30 },
  homeworkMark: { inputPerMillion: 15, outputPerMillion: 43 },
  voice: {
    asr: { unit: 'minute', pricePerUnit: 1 / 60 },
    tts: { unit: 'thousand', pricePerUnit: 0.3 },
  },
}

/**
 * Gathers the calls that name no capability.
 */
export const OTHER_CAPABILITY = '其他'

const isVoice = (kind: string) => kind === 'voice-asr' || kind === 'voice-tts'

function tokenPrice({ kind, model }: TokenEntry, prices: PriceTable): ModelPrice {
  // The kind goes before the model here: homework marking has its own price whatever model is
  // named, and the default one when the table has none.
  if (kind === 'homework-mark') return prices.homeworkMark ?? prices.defaultModel
  // Only own keys count, so a model called 'constructor' gets the default price and not something
  // inherited from Object.
  return Object.hasOwn(prices.models ?? {}, model) ? prices.models[model]! : prices.defaultModel
}

/** The cost of one call in yuan; 0 when the price table lacks what it takes. */
export function estimateEntryCost(entry: TokenEntry, prices: PriceTable = DEFAULT_PRICES): number {
  // A table without its voice part throws, and a missing price gives NaN; either would spoil the
  // total of a whole summary, so both count as 0.
  try {
    const cost = costOf(entry, prices)
    return Number.isFinite(cost) ? cost : 0
  } catch {
    return 0
  }
}

function costOf(entry: TokenEntry, prices: PriceTable): number {
  // 90 seconds are 1.5 minutes, at the default 1/60 a minute 0.025 yuan.
  if (entry.kind === 'voice-asr') return ((entry.audioSeconds ?? 0) / 60) * prices.voice.asr.pricePerUnit
  // 500 characters at the default 0.3 a thousand cost 0.15 yuan.
  if (entry.kind === 'voice-tts') return ((entry.chars ?? 0) / 1000) * prices.voice.tts.pricePerUnit
  const price = tokenPrice(entry, prices)
  // Prices are per million: 2000 prompt and 1000 completion tokens at 6 and 30 cost 0.012 + 0.03 =
  // 0.042 yuan.
  return (
    ((entry.promptTokens ?? 0) / 1e6) * price.inputPerMillion +
    ((entry.completionTokens ?? 0) / 1e6) * price.outputPerMillion
  )
}

/** Two decimals, halves rounded up; the detour keeps 1.005 from counting as a little less. */
const yuan = (value: number) => (Math.round(Number((value * 100).toPrecision(12))) / 100).toFixed(2)

/** The unit price of a speech call as people know it; null for every other kind. */
export function fmtVoicePriceText(kind: string, prices: PriceTable): string | null {
  const { asr, tts } = prices.voice ?? {}
  // From minutes to an hour: the default 1/60 shows as ¥1.00.
  if (kind === 'voice-asr' && asr) return `¥${yuan(asr.pricePerUnit * 60)}/小时`
  // From one thousand to ten thousand characters: the default 0.3 shows as ¥3.00.
  if (kind === 'voice-tts' && tts) return `¥${yuan(tts.pricePerUnit * 10)}/万字符`
  return null
}

export function priced(entry: TokenEntry, prices: PriceTable): PricedTokenEntry {
  // Speech has no token price, so both price fields of such an entry end as null.
  const price = isVoice(entry.kind) ? null : tokenPrice(entry, prices)
  return {
    ...entry,
    cost: estimateEntryCost(entry, prices),
    inPrice: price?.inputPerMillion ?? null,
    outPrice: price?.outputPerMillion ?? null,
    voicePriceText: fmtVoicePriceText(entry.kind, prices),
  }
}

export function summarize(entries: TokenEntry[], prices: PriceTable = DEFAULT_PRICES): TokenSummary {
  const groups = {
    byKind: new Map<string, TokenGroup>(),
    byCapability: new Map<string, TokenGroup>(),
    byModel: new Map<string, TokenGroup>(),
  }
  const sums = {
    totalCalls: 0,
    successCalls: 0,
    failedCalls: 0,
    totalTokens: 0,
    totalPromptTokens: 0,
    totalCompletionTokens: 0,
    totalCost: 0,
  }
  let firstTs: number | null = null
  let lastTs: number | null = null
  for (const entry of entries) {
    const cost = estimateEntryCost(entry, prices)
    // Taken as recorded, not added up from prompt and completion tokens, so the totals may differ
    // from their sum.
    const tokens = entry.totalTokens ?? 0
    sums.totalCalls++
    sums[entry.success ? 'successCalls' : 'failedCalls']++
    sums.totalTokens += tokens
    sums.totalPromptTokens += entry.promptTokens ?? 0
    sums.totalCompletionTokens += entry.completionTokens ?? 0
    sums.totalCost += cost
    // An empty text falls back as well as a missing one, so no group has an empty name.
    addTo(groups.byKind, entry.kind || 'text', tokens, cost)
    addTo(groups.byCapability, entry.capability || OTHER_CAPABILITY, tokens, cost)
    addTo(groups.byModel, entry.model || '未知模型', tokens, cost)
    // Only the time span leaves such an entry out; its calls, tokens and cost are counted already,
    // so this check has to follow the sums.
    if (typeof entry.ts !== 'number') continue
    // The first time seen starts both ends. Math.min would take null for 0 and keep the start
    // there.
    firstTs = Math.min(firstTs ?? entry.ts, entry.ts)
    lastTs = Math.max(lastTs ?? entry.ts, entry.ts)
  }
  return {
    ...sums,
    byKind: Object.fromEntries(groups.byKind),
    byCapability: Object.fromEntries(groups.byCapability),
    byModel: Object.fromEntries(groups.byModel),
    firstTs,
    lastTs,
  }
}

function addTo(groups: Map<string, TokenGroup>, key: string, tokens: number, cost: number): void {
  const group = groups.get(key) ?? { calls: 0, tokens: 0, cost: 0 }
  groups.set(key, { calls: group.calls + 1, tokens: group.tokens + tokens, cost: group.cost + cost })
}
