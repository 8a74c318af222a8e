/** Lets a call doze off when nobody has spoken for a while, and wakes it by the wake phrase. */
import { createStore } from 'zustand'
import { RECEIPT_REPLY } from '../conversation/messages'
import { claimWakeEngine, feedWakeEngine, releaseWakeEngine } from './wakeEngine'

export const WAKE_PHRASE = '青禾、青禾'
export const DOZE_SECONDS = 30
const MUTE_AFTER_WAKE_MS = 2500

interface SleepConditions {
  /** A call runs that may sleep. */
  active: boolean
  /** No reply is on its way and the speaker is silent. */
  idle: boolean
  /** Whatever changes when something happens. */
  activity?: unknown
}

interface SleepHandlers {
  onWake(text: string): void
  onNotice(text: string): void
  /** Keeps the end of the wake phrase from passing for speech. */
  muteFor(ms: number): void
}

export class CallSleep {
  readonly state = createStore(() => ({ sleeping: false }))
  #conditions: SleepConditions = { active: false, idle: false }
  #timer: ReturnType<typeof setTimeout> | undefined
  #claims = 0

  constructor(private readonly handlers: SleepHandlers) {}

  /** What the pupil says now is for the wake engine only. */
  blocked(): boolean {
    return this.state.getState().sleeping
  }

  update(conditions: SleepConditions): void {
    const { active, idle, activity } = this.#conditions
    this.#conditions = conditions
    if (active && !conditions.active) this.wake('通话结束或休眠已停用')
    if (active === conditions.active && idle === conditions.idle && activity === conditions.activity) return
    this.ping()
  }

  /** Somebody is there: the count begins anew. */
  ping(): void {
    this.#claims++
    clearTimeout(this.#timer)
    const { active, idle } = this.#conditions
    if (active && idle && !this.blocked())
      this.#timer = setTimeout(() => void this.#doze(), DOZE_SECONDS * 1000)
  }

  onFrame(frame: Float32Array): void {
    if (this.blocked()) feedWakeEngine(this, frame)
  }

  wake(reason: string): void {
    releaseWakeEngine(this)
    if (this.blocked()) {
      this.state.setState({ sleeping: false })
      console.info(`[kws] 退出休眠：${reason}`)
    }
    this.ping()
  }

  async #doze(): Promise<void> {
    const claim = ++this.#claims
    const claimed = await claimWakeEngine(this, {
      onHit: () => this.#called(),
      onFail: () => this.#failed(),
    })
    if (!claimed) return
    // The pupil may have spoken, or hung up, while the engine started.
    if (claim !== this.#claims) return releaseWakeEngine(this)
    this.state.setState({ sleeping: true })
    console.info(`[kws] 已进入休眠，说「${WAKE_PHRASE}」唤醒`)
  }

  #called(): void {
    if (!this.blocked()) return
    this.wake(`唤醒词命中「${WAKE_PHRASE}」`)
    this.handlers.onWake(RECEIPT_REPLY)
    this.handlers.muteFor(MUTE_AFTER_WAKE_MS)
  }

  #failed(): void {
    if (!this.blocked()) return
    this.wake('唤醒引擎异常，自动停用')
    this.handlers.onNotice('唤醒词引擎异常，已恢复普通通话。')
  }
}
