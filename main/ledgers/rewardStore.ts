/*
 * Keeps the stars earned per day and the prizes they were spent on in one JSON file, and works out
 * the balance from both. A change reads the file, builds a new ledger from the normalised content
 * and passes it to writeLedger along with the outcome of that same read, so the write knows what
 * stood there. Nothing is cached between calls. Read and write follow each other without an await
 * in between, and a change has to keep it so.
 */
import type {
  RewardDayEntry,
  RewardLedger,
  RewardSpinEntry,
  RewardSpinReply,
  RewardState,
} from '../../common/records/study'
import { isRecord } from '../../common/settings/normalize'
import { PRIZE_LABEL_MAX } from '../../common/settings/reward'
import { inDataRoot } from '../base/dataRoot'
import { reportDamaged } from '../base/damaged'
import { isDiskFault } from '../base/diskError'
import { readJsonFile, replaceJsonLater, type JsonRead } from '../base/files'
import { randomChars } from '../base/ids'
import { errorText, logLine } from '../base/log'

/**
 * Goes into each normalised ledger; the version found in a file isn't looked at.
 */
const REWARD_VERSION = 1

/**
 * Asked anew each time, because the data root can be set while the program runs.
 */
const file = () => inDataRoot('reward', 'ledger.json')

/** Whole and never negative, whatever comes in. */
function clampInt(value: unknown): number {
  const number = Number(value)
  // 2.7 becomes 2; -3, NaN, Infinity and text that is no number become 0.
  return Number.isFinite(number) && number > 0 ? Math.floor(number) : 0
}

/**
 * The fixed width matters: days are compared as text, and '2026-11-5' would sort after
 * '2026-11-10'.
 */
const isDay = (value: unknown): value is string =>
  typeof value === 'string' && /^\d{4}-\d{2}-\d{2}$/.test(value)
const prizeText = (value: unknown) =>
  String(value ?? '')
    .trim()
    .slice(0, PRIZE_LABEL_MAX)

/** The objects of a list; anything but a list is empty. */
const objects = <T>(value: unknown) =>
  (Array.isArray(value) ? value : []).filter(
    (item) => typeof item === 'object' && item !== null,
  ) as Partial<T>[]

/**
 * A day without a valid date and a spin without a prize text are dropped; other missing fields
 * become 0 or an empty id. Older ledgers thus read with redeemedAt 0, a prize still owed.
 */
function normalizeLedger(raw: unknown): RewardLedger {
  const { days, spins } = (raw ?? {}) as { days?: unknown; spins?: unknown }
  return {
    version: REWARD_VERSION,
    days: objects<RewardDayEntry>(days)
      .filter((entry) => isDay(entry.day))
      .map((entry) => ({ day: entry.day!, stars: clampInt(entry.stars), at: clampInt(entry.at) })),
    spins: objects<RewardSpinEntry>(spins)
      .filter((entry) => typeof entry.prize === 'string')
      .map((entry) => ({
        id: String(entry.id ?? ''),
        at: clampInt(entry.at),
        cost: clampInt(entry.cost),
        prize: prizeText(entry.prize),
        redeemedAt: clampInt(entry.redeemedAt),
      })),
  }
}

function read(): { read: JsonRead; ledger: RewardLedger } {
  const found = readJsonFile(file())
  if (found.state === 'damaged') reportDamaged(file())
  // Missing, damaged and unreadable files all show as an empty ledger; the state goes along so
  // that a later write can tell them apart.
  if (found.state !== 'ok') return { read: found, ledger: normalizeLedger(null) }
  const raw = found.value
  // A missing list passes as an empty one, while a list of another type, such as text, marks the
  // file as damaged.
  const sound = isRecord(raw) && [raw.days, raw.spins].every((list) => Array.isArray(list ?? []))
  return {
    read: sound ? found : { state: 'damaged', error: new Error('星星账本的内容不完整') },
    ledger: normalizeLedger(raw),
  }
}

const readLedger = (): RewardLedger => read().ledger

/** Answers the state as it is stored then; raises when it isn't, and what stood there is still there. */
export async function writeLedger(
  ledger: RewardLedger,
  standing: JsonRead = read().read,
): Promise<RewardState> {
  // Awaited before the state is built, so a failed write raises and no caller sees a balance that
  // isn't stored.
  await replaceJsonLater(file(), ledger, standing)
  return stateOf(ledger)
}

/** The balance is never stored, so it can't disagree with the ledger. */
function stateOf(ledger: RewardLedger): RewardState {
  const earned = ledger.days.reduce((sum, { stars }) => sum + stars, 0)
  const spent = ledger.spins.reduce((sum, { cost }) => sum + cost, 0)
  // Forcing a day down after a spin can leave less earned than spent: 1 - 5 shows as 0.
  return { ledger, balance: Math.max(0, earned - spent) }
}

export const rewardGet = (): RewardState => stateOf(readLedger())

/** Notes the stars of a day; a day that is settled changes only when forced. */
export async function rewardSettle(day: string, stars: number, force: boolean): Promise<RewardState> {
  const date = String(day ?? '').trim()
  const { read: standing, ledger } = read()
  const settled = ledger.days.some((entry) => entry.day === date)
  if (!isDay(date) || (settled && !force)) return stateOf(ledger)

  const entry = { day: date, stars: clampInt(stars), at: Date.now() }
  // Taking out the old entry first keeps one entry per day, so a forced settlement replaces the
  // stars.
  const days = [...ledger.days.filter((other) => other.day !== date), entry]
  days.sort((a, b) => (a.day < b.day ? -1 : 1))
  return writeLedger({ ...ledger, days }, standing)
}

/** Spends stars on a prize; two presses at once can't spend the same stars twice. */
export async function rewardSpin(cost: number, prize: string): Promise<RewardSpinReply> {
  // Floored before the check, so a cost of 0.5 becomes 0 and is refused.
  const price = clampInt(cost)
  const won = prizeText(prize)
  const { read: standing, ledger } = read()
  // Shows the ledger as it was read. The new spin goes into a copy, so this holds after a failed
  // write too.
  const refuse = (error: string) => ({ ok: false, state: stateOf(ledger), error })
  if (price < 1 || !won) return refuse('抽奖门槛或奖项名称不合法')
  if (stateOf(ledger).balance < price) return refuse('星星还不够，再攒一攒吧')

  const at = Date.now()
  const spin = { id: `spin-${at}-${randomChars(6)}`, at, cost: price, prize: won, redeemedAt: 0 }
  try {
    // The await has to stay inside the try, or a failed write would pass the catch by.
    return { ok: true, state: await writeLedger({ ...ledger, spins: [...ledger.spins, spin] }, standing) }
  } catch (error) {
    if (!isDiskFault(error)) throw error
    logLine('store', `星星账本写入失败：${errorText(error)}`)
    return refuse('账本写入失败，请检查磁盘空间')
  }
}

/** Marks a prize as handed over, or as owed again; the stars stay spent. */
export async function rewardRedeem(id: string, redeemed: boolean): Promise<RewardState> {
  const wanted = String(id ?? '').trim()
  const { read: standing, ledger } = read()
  // An unknown id answers the current state without writing.
  if (!wanted || !ledger.spins.some((spin) => spin.id === wanted)) return stateOf(ledger)
  const redeemedAt = redeemed ? Date.now() : 0
  const spins = ledger.spins.map((spin) => (spin.id === wanted ? { ...spin, redeemedAt } : spin))
  return writeLedger({ ...ledger, spins }, standing)
}
