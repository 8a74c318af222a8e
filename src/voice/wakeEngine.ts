/** The engine that listens for the wake phrase; one sleeping call at a time may drive it. */
import { bridge } from '../bridge'

interface WakeHandlers {
  onHit(): void
  onFail(): void
}

interface Owner extends WakeHandlers {
  token: object
}

let owner: Owner | undefined
let running = false
let subscribed = false

const stopEngine = () => void bridge.kwsStop().catch(() => {})

/** Whether the wake phrase could be heard on this machine. */
export const canBeWoken = (): Promise<boolean> => bridge.kwsReady().catch(() => false)

/** Answers whether this token drives a running engine now. */
export async function claimWakeEngine(token: object, handlers: WakeHandlers): Promise<boolean> {
  if (!subscribed) {
    subscribed = true
    bridge.onKwsDetected(() => owner?.onHit())
    bridge.onKwsFailed(() => owner?.onFail())
  }
  if (owner && owner.token !== token) return false
  const mine: Owner = { token, ...handlers }
  owner = mine
  if (running) return true
  try {
    const started = await bridge.kwsStart()
    if (!started.ok) throw started.reason
  } catch (reason) {
    console.warn('[kws] 唤醒引擎不可用，保持醒着：', reason)
    if (owner === mine) owner = undefined
    return false
  }
  if (owner !== mine) {
    // Another call may have claimed it by now and sleeps with it.
    if (!owner) stopEngine()
    return false
  }
  running = true
  return true
}

export function releaseWakeEngine(token: object): void {
  if (owner?.token !== token) return
  owner = undefined
  if (running) stopEngine()
  running = false
}

/** Takes a frame at 16 kHz. */
export function feedWakeEngine(token: object, frame: Float32Array): void {
  if (running && owner?.token === token) bridge.kwsFeed(frame)
}
