import type {
  PriceTable,
  TokenEntry,
  TokenInput,
  TokenQueryOpts,
  TokenQueryResult,
  TokenSummary,
} from '../../common/records/ledger'
import { FileBusy } from '../base/busy'
import { inDataRoot } from '../base/dataRoot'
import { readText, writeLater } from '../base/files'
import { randomChars } from '../base/ids'
import { inLine } from '../base/inLine'
import { appendJsonLine, parseJsonLines } from '../base/jsonLines'
import { weekAgreesWithClock } from './opLog'
import { DEFAULT_PRICES, OTHER_CAPABILITY, priced, summarize } from './tokenCosts'

const KEEP_MS = 60 * 24 * 3600 * 1000
const PRUNE_EVERY_MS = 10 * 60 * 1000
let lastPrune = -Infinity

const file = () => inDataRoot('token', 'token-log.jsonl')

/** Notes one call to a model or speech service; never fails the call, since the ledger is for information only. */
export function recordToken(entry: TokenInput): void {
  const record = { ...entry, id: entry.id || `${entry.ts}-${randomChars(6)}` }
  const append = () => appendJsonLine(file(), record)
  inLine('token', append)
    .then(async () => {
      if (performance.now() - lastPrune < PRUNE_EVERY_MS) return
      lastPrune = performance.now()
      if (await weekAgreesWithClock()) await inLine('token', pruneToken)
    })
    .catch(() => undefined)
}

/** Every call, oldest first. */
export const readTokenLog = () => parseJsonLines(readText(file()) ?? '') as TokenEntry[]

/** Drops calls older than 60 days. After a failed read it changes nothing, or it would drop them all. */
export function pruneToken(): Promise<void> | undefined {
  const oldest = Date.now() - KEEP_MS
  const all = readTokenLog()
  const kept = all.filter(({ ts }) => typeof ts === 'number' && ts >= oldest)
  if (kept.length === all.length) return undefined
  return writeLater(file(), kept.map((entry) => `${JSON.stringify(entry)}\n`).join(''))
}

export async function clearToken(): Promise<void> {
  try {
    await writeLater(file(), '')
  } catch (error) {
    // Otherwise the ledger is for information only.
    if (error instanceof FileBusy) throw error
  }
}

/** The last calls, newest first. */
export function listToken(limit = 2000): TokenEntry[] {
  return readTokenLog().reverse().slice(0, limit)
}

export function summarizeToken(entries = readTokenLog(), prices: PriceTable = DEFAULT_PRICES): TokenSummary {
  return summarize(entries, prices)
}

/** One page of the calls that pass every filter given, with totals over all of them. */
export function queryToken(opts: TokenQueryOpts = {}, prices: PriceTable = DEFAULT_PRICES): TokenQueryResult {
  const all = readTokenLog()
  const capabilityOf = (entry: TokenEntry) => entry.capability || OTHER_CAPABILITY
  const kept = all.filter(
    (entry) =>
      (opts.kind == null || entry.kind === opts.kind) &&
      (opts.capability == null || capabilityOf(entry) === opts.capability) &&
      (opts.success == null || entry.success === opts.success) &&
      (opts.fromTs == null || entry.ts >= opts.fromTs) &&
      (opts.toTs == null || entry.ts <= opts.toTs),
  )
  const pageSize = Math.max(1, opts.pageSize ?? 25)
  const page = Math.max(1, opts.page ?? 1)
  const from = (page - 1) * pageSize
  return {
    entries: [...kept]
      .reverse()
      .slice(from, from + pageSize)
      .map((entry) => priced(entry, prices)),
    total: kept.length,
    page,
    pageSize,
    summary: summarize(kept, prices),
    capabilities: [...new Set(all.map(capabilityOf))].sort(new Intl.Collator('zh-Hans-CN').compare),
  }
}
