import { FILTERED } from '../../common/replies/finish'
import { trimDegenerateReply } from '../../common/text/loops'
import { errorText, logLine } from '../base/log'
import type { Asker } from '../base/windows'
import {
  beginStreamOperation,
  runOperation,
  type StreamOpHandle,
  type StreamOpOptions,
} from '../operations/ops'

/** The events of one reply; without a request id nobody could tell whose they are, so none are sent. */
export class ReplyEvents {
  reason = ''

  constructor(
    private readonly from: Asker,
    private readonly reqId: string | undefined,
  ) {}

  get wanted(): boolean {
    return Boolean(this.reqId)
  }

  delta(piece: string): void {
    if (this.reqId) this.from.send('chat:delta', this.reqId, piece)
  }

  finish(reason: string): void {
    this.reason = reason
    if (this.reqId) this.from.send('chat:finish', this.reqId, reason)
  }

  reading(info: string): void {
    if (this.reqId) this.from.send('chat:phase', this.reqId, 'reading', info)
  }

  deep(): void {
    if (this.reqId) this.from.send('chat:phase', this.reqId, 'deep')
  }
}

/** Runs a request that can be stopped and has its limits, and logs how it ended. */
export async function runStreamed<T>(
  limits: StreamOpOptions,
  run: (operation: StreamOpHandle) => Promise<T>,
  log: { tag?: string; failed: (message: string) => string; ended: () => string },
): Promise<T> {
  const operation = beginStreamOperation(limits)
  const { tag = 'chat' } = log
  try {
    return await runOperation(operation.ac, () => run(operation))
  } catch (error) {
    logLine(tag, log.failed(errorText(error).slice(0, 160)))
    throw error
  } finally {
    logLine(tag, log.ended())
  }
}

/** A model that thinks up to its limit, or says nothing, has not answered. */
export function answered(reply: string): string {
  if (!reply.trim()) throw new Error('老师这次没有写出回答，请再问一次')
  return reply
}

const FILTER_NOTE = '\n\n（后面的内容被大模型服务拦下了，可以换个说法再试。）'

/**
 * An answer that the service's filter stopped says so itself, to the ear too. Nobody is offered to have it written on:
 * at the same spot, it would be stopped again.
 */
export function withFilterNote(reply: string, finish: string, tell: (piece: string) => void): string {
  if (finish !== FILTERED) return reply
  tell(FILTER_NOTE)
  return (reply + FILTER_NOTE).trimStart()
}

/** A finished reply without its looping tail; `what` names it in the log. */
export function withoutLoop(reply: string, events: ReplyEvents, what: string): string {
  const told = withFilterNote(reply, events.reason, (piece) => events.delta(piece))
  const { text, dropped, period, reps } = trimDegenerateReply(answered(told))
  if (dropped > 0) {
    logLine('chat', `${what}已裁掉 ${dropped} 行（周期 ${period}×${reps}）`)
    // After any "length", so that the page never offers to continue a loop.
    events.finish('repeat')
  }
  return text
}

export const seconds = (ms: number): string => (ms / 1000).toFixed(1)
