// Turns what a page prints and throws into the messages that its window reports.
import type { Page } from '../browser/page'
import { fromPage } from './address'

type Remote = { type: string; subtype?: string; value?: unknown; description?: string }
type Frame = { url: string; lineNumber: number }
type Printed = { type: string; args: Remote[]; stackTrace?: { callFrames: Frame[] } }
type Thrown = {
  exceptionDetails: {
    text: string
    exception?: Remote
    url?: string
    lineNumber: number
    stackTrace?: { callFrames: Frame[] }
  }
}
type Entry = { entry: { level: string; text: string; url?: string; lineNumber?: number } }

type Level = 'debug' | 'info' | 'warning' | 'error'
type ConsoleMessage = { level: Level; message: string; lineNumber: number; sourceId: string }

/**
 * Serves both the kinds of console call and the levels of log entries; what is not listed, such as
 * `log`, counts as `info`.
 */
const LEVELS: Record<string, Level> = {
  debug: 'debug',
  verbose: 'debug',
  warning: 'warning',
  error: 'error',
  assert: 'error',
}

/**
 * The description of an error includes its stack. Cutting at the first frame turns `TypeError: x\n
 * at f (a.js:1:2)` into `TypeError: x`, and keeps a message of several lines whole.
 */
const headline = (text = '') => text.split('\n    at ')[0] ?? ''

/**
 * The order matters: errors and arrays are objects too, and must be caught before the general form
 * `[object …]`. `null` is let through to `String`, and `undefined`, with neither value nor
 * description, shows its type.
 */
function textOf({ type, subtype, value, description }: Remote): string {
  if (subtype === 'error') return headline(description)
  if (subtype === 'array') return description ?? ''
  if (type === 'object' && subtype !== 'null') return `[object ${description ?? 'Object'}]`
  return value === undefined ? (description ?? type) : String(value)
}

/** The browser keeps every printed object until it is told to forget them. */
const KEEP = 200

export function watchConsole(page: Page, report: (message: ConsoleMessage) => void): void {
  let printed = 0
  page.on('Runtime.consoleAPICalled', ({ type, args, stackTrace }: Printed) => {
    // The innermost frame is the place that printed. Its lines count from 0, so one is added;
    // without a frame, -1 + 1 gives 0.
    const frame = stackTrace?.callFrames[0]
    report({
      level: LEVELS[type] ?? 'info',
      message: args.map(textOf).join(' '),
      lineNumber: (frame?.lineNumber ?? -1) + 1,
      sourceId: fromPage(frame?.url ?? ''),
    })
    // Runs at the 200th, 400th and so on; a failure is ignored, since the message is already
    // reported.
    if (++printed % KEEP === 0) page.send('Runtime.discardConsoleEntries').catch(() => undefined)
  })
  page.on('Runtime.exceptionThrown', ({ exceptionDetails: thrown }: Thrown) => {
    const { text, exception } = thrown
    report({
      level: 'error',
      message: exception ? `${text} ${textOf(exception)}` : text,
      lineNumber: thrown.lineNumber + 1,
      sourceId: fromPage(thrown.url ?? thrown.stackTrace?.callFrames[0]?.url ?? ''),
    })
  })
  page.on('Log.entryAdded', ({ entry }: Entry) => {
    report({
      level: LEVELS[entry.level] ?? 'info',
      message: entry.text,
      lineNumber: entry.lineNumber ?? 0,
      sourceId: fromPage(entry.url ?? ''),
    })
  })
}
