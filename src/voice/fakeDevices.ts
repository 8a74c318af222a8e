/** A microphone and a loudspeaker for tests: one is spoken into, the other says what it was given. */
import type { VeskoAPI } from '../../common/bridge/tables'
import type { AsrStreamResult } from '../../common/records/voice'
import type { PlayClip } from './clip'
import type { OpenMicrophone } from './microphone'

export class FakeMicrophone {
  opened = 0
  closed = 0
  #onBlock: Parameters<OpenMicrophone>[1] = () => {}
  #size = 0
  /** Pulls the plug. */
  lose = () => {}
  /** Set to let the device wait for permission; call the answer to grant it. */
  waiting: (() => void)[] | undefined
  failure: Error | undefined

  constructor(private readonly rate = 16_000) {}

  readonly open: OpenMicrophone = async (size, onBlock, onLost) => {
    if (this.waiting) await new Promise<void>((resolve) => this.waiting!.push(resolve))
    if (this.failure) throw this.failure
    this.opened++
    this.#size = size
    this.#onBlock = onBlock
    this.lose = onLost
    return { close: () => void this.closed++ }
  }

  get live(): number {
    return this.opened - this.closed
  }

  /** Blocks of an even loudness; `wait` lets the clock run along with each. */
  hear(loudness: number, blocks = 1, wait: (ms: number) => void = () => {}): void {
    for (let i = 0; i < blocks; i++) {
      wait((this.#size / this.rate) * 1000)
      this.#onBlock(new Float32Array(this.#size).fill(loudness), this.rate)
    }
  }
}

export class FakeLoudspeaker {
  /** Every clip so far, as the text it was made of. */
  readonly played: string[] = []
  #leave: ((played: boolean) => void) | undefined

  readonly play: PlayClip = (bytes) => {
    this.played.push(new TextDecoder().decode(bytes))
    let leave = (_: boolean) => {}
    const done = new Promise<boolean>((resolve) => (leave = resolve))
    this.#leave = leave
    return { done, finish: () => leave(false), setVolume: () => {} }
  }

  /** The clip that plays comes to its end. */
  async end(): Promise<void> {
    this.#leave?.(true)
    await settled()
  }
}

/** Live recognition that hears what a test tells it, until that breaks its line; `members` are for the bridge. */
export function fakeLine() {
  let sessionId = ''
  let hear: Parameters<VeskoAPI['onAsrStreamResult']>[0] = () => {}
  let fail: Parameters<VeskoAPI['onAsrStreamError']>[0] = () => {}
  const members: Partial<VeskoAPI> = {
    asrStreamStart: (id) => {
      sessionId = id
      return Promise.resolve({ ok: true })
    },
    asrStreamPush: () => Promise.resolve(true),
    asrStreamStop: () => Promise.resolve({ ok: true, seconds: 1, result: null }),
    onAsrStreamResult: (listener) => {
      hear = listener
      return () => {}
    },
    onAsrStreamError: (listener) => {
      fail = listener
      return () => {}
    },
  }
  return {
    members,
    tell: (result: AsrStreamResult) => hear({ ...result, sessionId }),
    breakOff: () => fail({ sessionId, message: '断了' }),
  }
}

/** What synthesis makes of a text, so that a loudspeaker can tell it. */
export const soundOf = (text: string): Promise<Uint8Array<ArrayBuffer>> =>
  Promise.resolve(new TextEncoder().encode(text))

/** The real clock, also for tests that hold it. */
const later = setTimeout

/** Lets everything go on that only waits for answers at hand. */
export const settled = (): Promise<void> => new Promise((resolve) => void later(resolve, 0))
