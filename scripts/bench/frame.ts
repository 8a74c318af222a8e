// What a measurement file exports, what it is made with, and how its result is shown.
import { load } from '../setup/load.mjs'

export interface Row {
  what: string
  /** Milliseconds of every run, or another `unit`. */
  ms: number[]
  unit?: string
  /** The same with nothing of ours in the way, measured in turn with `ms`. */
  blank?: number[]
}

export interface Measurement {
  title: string
  measure(): Promise<Row[]>
}

const median = (values: number[]): number => {
  const sorted = [...values].sort((a, b) => a - b)
  const middle = sorted.length >> 1
  return sorted.length % 2 ? sorted[middle]! : (sorted[middle - 1]! + sorted[middle]!) / 2
}

/** Loads code of the main process, seen from the application folder, with another file behind `electron`. */
export const loadMain = async <T>(file: string, electron = 'host/index.ts'): Promise<T> =>
  (await load(file, { electron })) as T

/** The time that some work takes, in milliseconds. */
export async function timed(work: () => unknown): Promise<number> {
  const start = performance.now()
  await work()
  return performance.now() - start
}

/** The outcome of `work`, or after some minutes a word on what didn't come: a page can wait for ever. */
export async function inTime<T>(what: string, work: Promise<T>, minutes = 3): Promise<T> {
  let timer: NodeJS.Timeout | undefined
  const late = new Promise<never>((_, reject) => {
    const tell = () => reject(new Error(`等了 ${minutes} 分钟，没有等到：${what}`))
    timer = setTimeout(tell, minutes * 60_000)
  })
  return Promise.race([work, late]).finally(() => clearTimeout(timer))
}

const show = (ms: number, unit = 'ms') => `${ms < 10 ? ms.toFixed(2) : ms.toFixed(0)} ${unit}`

/** Chinese characters take two columns of a terminal. */
const width = (text: string) => text.replace(/[^\x00-\xff]/g, '00').length

export function table(rows: Row[]): string {
  const cells = [
    ['', '中位数', '最小–最大', '次数', '对照', '倍数'],
    ...rows.map(({ what, ms, blank, unit }) => [
      what,
      show(median(ms), unit),
      `${show(Math.min(...ms), unit)}–${show(Math.max(...ms), unit)}`,
      String(ms.length),
      blank ? show(median(blank), unit) : '',
      blank ? (median(ms) / median(blank)).toFixed(2) : '',
    ]),
  ]
  const widths = cells[0]!.map((_, column) => Math.max(...cells.map((row) => width(row[column]!))))
  return cells
    .map((row) =>
      row
        .map((cell, column) => cell + ' '.repeat(widths[column]! - width(cell)))
        .join('  ')
        .trimEnd(),
    )
    .join('\n')
}
