/** What the recitation workbench recorded, added up and told. */
import type { ParagraphStats, ReciteLog } from '../../common/records/assignment'
import type { MaskMode } from './clauses'

export const newParagraphStats = (i: number): ParagraphStats => ({
  i,
  reads: 0,
  modes: [],
  peeks: 0,
  peekMs: 0,
})

export function addModeTime(stats: ParagraphStats, key: MaskMode, ms: number, flips = 0): ParagraphStats {
  const before = stats.modes.find((mode) => mode.key === key)
  const now = {
    key,
    ms: (before?.ms ?? 0) + Math.max(0, ms),
    flips: (before?.flips ?? 0) + Math.max(0, flips),
  }
  const modes = before ? stats.modes.map((mode) => (mode === before ? now : mode)) : [...stats.modes, now]
  return { ...stats, modes }
}

interface ReciteStats {
  minutes: number
  ms: number
  paragraphs: number
  peeks: number
  peekSeconds: number
  pauses: number
  rounds: number
  readChars: number
}

const sum = (amounts: readonly (number | undefined)[]): number =>
  amounts.reduce<number>((total, amount) => total + Math.max(0, amount || 0), 0)

export function reciteStats(logs: readonly ReciteLog[] | undefined): ReciteStats {
  const own = (logs ?? []).filter(({ kind }) => kind === 'recite')
  // The earliest logs only count what was read aloud.
  const stats = own.flatMap((log) => (log.stats as ReciteLog['stats'] | undefined) ?? [])
  const items = stats.flatMap((one) => one.items ?? [])
  const ms = sum(stats.map((one) => one.ms))
  return {
    minutes: ms && Math.max(1, Math.round(ms / 60_000)),
    ms,
    paragraphs: Math.max(0, ...stats.map((one) => one.paragraphs || 0)),
    peeks: sum(items.map(({ peeks }) => peeks)),
    peekSeconds: Math.round(sum(items.map(({ peekMs }) => peekMs)) / 1000),
    pauses: sum(stats.map((one) => one.pauses)),
    rounds: sum(stats.map((one) => one.rounds)),
    readChars: sum(own.map(({ readChars }) => readChars)),
  }
}

export function durationSecondsText(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000))
  const [minutes, rest] = [Math.floor(seconds / 60), seconds % 60]
  if (!minutes) return `${rest} 秒`
  return rest ? `${minutes} 分 ${rest} 秒` : `${minutes} 分钟`
}

export const readAloudCharsText = (count: number): string =>
  `出声朗读 ${Math.max(0, Math.round(count || 0))} 个字。`

export function reciteSummaryLines(stats: ReciteStats): string[] {
  const { ms, pauses, rounds, readChars, peeks, peekSeconds } = stats
  if (!ms) return ['这次背诵还没有留下记录。']
  return [
    `这次背诵一共 ${durationSecondsText(ms)}${pauses ? `（中途暂停 ${pauses} 次，那段时间不计入）` : ''}。`,
    ...(rounds > 1 ? [`从头到尾重新起了 ${rounds} 轮。`] : []),
    `遮罩翻开了 ${peeks} 次${peeks ? `，合计 ${peekSeconds} 秒` : ''}${peeks > 3 ? '（说明有几处卡住了，自己在找提示）' : ''}。`,
    ...(readChars > 0 ? [readAloudCharsText(readChars)] : []),
  ]
}
