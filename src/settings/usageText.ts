/** How the ledger of model calls is written in the table of the settings. */
import type { PricedTokenEntry, TokenKind, TokenQueryOpts } from '../../common/records/ledger'
import { dateOf } from '../../common/time/days'

export const MODEL_KINDS: readonly { key: TokenKind; label: string }[] = [
  { key: 'text', label: '文本对话' },
  { key: 'vision', label: '视觉识题' },
  { key: 'voice-asr', label: '语音识别' },
  { key: 'voice-tts', label: '语音合成' },
  { key: 'homework-mark', label: '卷面批改' },
]

export const TOKEN_LOG_COLUMNS = [
  { label: '时间', width: 176 },
  { label: '模块', width: 96 },
  { label: '类别', width: 84 },
  { label: '模型', width: 236 },
  { label: '单价(元/百万)', width: 150 },
  { label: '输入', width: 76, end: true },
  { label: '输出', width: 76, end: true },
  { label: '总', width: 76, end: true },
  { label: '耗时', width: 80, end: true },
  { label: '费用', width: 88, end: true },
  { label: '状态', width: 122 },
] as const

/**
 * Null, undefined, NaN and infinite amounts are all written as ¥0.0000, unlike a missing count,
 * which becomes a dash.
 */
export const yuanText = (yuan: number | null | undefined): string =>
  `¥${(Number.isFinite(yuan) ? yuan! : 0).toFixed(4)}`

/** With thousands separators. */
export const countText = (count: number | null | undefined): string =>
  typeof count === 'number' ? count.toLocaleString() : '—'

type Line = Pick<PricedTokenEntry, 'model' | 'thinking' | 'reasoningEffort'>

/**
 * The effort is named only when thinking is enabled, with 思考 in its place when none is recorded. A
 * line with neither state shows the bare model, since nothing is known about it.
 */
export function modelWithThinking({ model, thinking, reasoningEffort }: Line): string {
  if (thinking === 'enabled') return `${model}(${reasoningEffort || '思考'})`
  return thinking === 'disabled' ? `${model}(不思考)` : model
}

type Prices = Pick<PricedTokenEntry, 'inPrice' | 'outPrice' | 'voicePriceText'>

/**
 * A voice price wins over token prices. Otherwise both token prices are needed: one alone gives a
 * dash, but 0 is a price and is written as ¥0.00.
 */
export function priceText({ inPrice, outPrice, voicePriceText }: Prices): string {
  if (voicePriceText) return voicePriceText
  if (inPrice == null || outPrice == null) return '—'
  return `入 ¥${inPrice.toFixed(2)} / 出 ¥${outPrice.toFixed(2)}`
}

export interface UsageFilter {
  /** A day, or empty for all of them. */
  day: string
  kind: string
  capability: string
  status: 'all' | 'ok' | 'fail'
  page: number
}

const PAGE_SIZE = 25

/**
 * An empty field of the filter becomes null, which leaves that condition out. The status 'all'
 * does the same, whereas 'fail' turns into false, so null and false must not be mixed up.
 */
export function usageQuery({ day, kind, capability, status, page }: UsageFilter): TokenQueryOpts {
  const from = day ? dateOf(day) : null
  // Midnight of the next calendar day, not 24 hours later, because a day on which the clocks
  // change has 23 or 25 hours. The constructor carries day 32 over into the next month.
  const end = from && new Date(from.getFullYear(), from.getMonth(), from.getDate() + 1)
  return {
    kind: (kind as TokenKind) || null,
    capability: capability || null,
    success: status === 'all' ? null : status === 'ok',
    fromTs: from && from.getTime(),
    toTs: end && end.getTime() - 1,
    page,
    pageSize: PAGE_SIZE,
  }
}
