import { afterAwake } from '../base/awake'
import { OpRegistry } from './opRegistry'

/** The one registry of running requests; a second one would split the domains. */
export const ops = new OpRegistry()

const SILENCE_CHECK_MS = 2000
export const STOPPED = '已终止本次请求'

/** One text for the whole process: what set it last words every request that is aborted afterwards. */
let abortReason = ''

export function setAbortReason(reason: string): void {
  abortReason = reason
}

export function getAbortReason(): string {
  return abortReason
}

/** How to end the limits of a request. */
const limits = new WeakMap<AbortController, (() => void)[]>()

/** Has the name that tells everybody that the failure was an abort. */
class TimeUp extends DOMException {
  constructor(sentence: string) {
    super(sentence, 'AbortError')
  }
}

/** What an operation's own limit ended it with; nothing where somebody stopped it. */
export const timeUpOf = ({ reason }: AbortSignal): Error | undefined =>
  reason instanceof TimeUp ? reason : undefined

function abortWith(handle: AbortController, reason: string): void {
  setAbortReason(reason)
  handle.abort(new TimeUp(reason))
}

function limited(timeoutMs: number, timeoutMsg: string): AbortController {
  const handle = new AbortController()
  limits.set(handle, [afterAwake(timeoutMs, () => abortWith(handle, timeoutMsg)).end])
  return handle
}

/** Begins a request that the pupil waits for. */
export function beginOperation(timeoutMs: number, timeoutMsg: string, reqId?: string): AbortController {
  const handle = limited(timeoutMs, timeoutMsg)
  ops.add(handle, 'dialog', reqId)
  return handle
}

export interface StreamOpOptions {
  reqId?: string
  /** Longest silence allowed. */
  idleMs: number
  idleMsg: string
  /** Limit from the start, however much still arrives. */
  hardMs: number
  hardMsg: string
}

export interface StreamOpHandle {
  ac: AbortController
  /** Call it on every piece that arrives, reasoning included. */
  touch: () => void
}

/** Begins a streamed request that the pupil waits for. */
export function beginStreamOperation(opts: StreamOpOptions): StreamOpHandle {
  const ac = limited(opts.hardMs, opts.hardMsg)
  // Counted, since the clock also goes on while the computer sleeps.
  let silentMs = 0
  const silence = setInterval(() => {
    silentMs += SILENCE_CHECK_MS
    if (silentMs > opts.idleMs) abortWith(ac, opts.idleMsg)
  }, SILENCE_CHECK_MS)
  limits.get(ac)!.push(() => clearInterval(silence))
  ops.add(ac, 'dialog', opts.reqId)
  return { ac, touch: () => void (silentMs = 0) }
}

export interface AnalysisOpOptions {
  timeoutMs: number
  timeoutMsg: string
  reqId?: string
}

/** Begins work that is done for the pupil in the background. */
export function beginAnalysisOp(opts: AnalysisOpOptions): AbortController {
  const handle = limited(opts.timeoutMs, opts.timeoutMsg)
  ops.add(handle, 'analysis', opts.reqId)
  return handle
}

/** Ends an operation; call it in the step in which its request settles, or a late timer rewrites the reason. */
export function endOperation(handle: AbortController): void {
  for (const end of limits.get(handle) ?? []) end()
  limits.delete(handle)
  ops.remove(handle)
}

/** An abort becomes one sentence for the pupil; any other failure gives nothing and is raised as it is. */
export function toAbortError(error: unknown): Error | undefined {
  if (!(error instanceof Error) || error.name !== 'AbortError') return undefined
  return new Error(abortReason || STOPPED)
}

/** Runs a request under its handle to the end; an abort fails with its reason as a sentence. */
export async function runOperation<T>(
  handle: AbortController,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> {
  try {
    return await run(handle.signal)
  } catch (error) {
    throw toAbortError(error) ?? error
  } finally {
    endOperation(handle)
  }
}

/** Runs background work that can be stopped and has a time limit; an abort fails with its reason as a sentence. */
export const runAnalysisOp = <T>(
  options: AnalysisOpOptions,
  run: (signal: AbortSignal) => Promise<T>,
): Promise<T> => runOperation(beginAnalysisOp(options), run)

/** Without ids the whole dialogue domain stops, and background work goes on. */
export function stopByReqIds(reqIds?: string[]): number {
  return reqIds?.length ? ops.abortByReqIds(reqIds) : ops.abortDialog()
}

const QUIT = '应用已退出'
const interruption = new DOMException(QUIT, 'AbortError')

export function stopAllOps(why = QUIT): void {
  setAbortReason(why)
  ops.abortAll(interruption)
}

/** Whether quitting or an import ended this work; nobody wanted it to stop, so it begins anew afterwards. */
export const isInterrupted = (signal: AbortSignal): boolean => signal.reason === interruption
