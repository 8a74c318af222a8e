/**
 * A room for tests, in which a loudspeaker returns to the microphone and a child speaks: recognition understands what
 * was louder at each moment, and nothing else.
 */
import { vi } from 'vitest'
import { fakeBridge } from '../bridge'
import type { AsrStreamResult } from '../../common/records/voice'
import type { PlayClip } from './clip'
import { settled, soundOf } from './fakeDevices'
import type { OpenMicrophone } from './microphone'

const FRAME = 2048
const FRAME_MS = 128
/** Spoken characters last so many frames, and an echo is so many frames on its way. */
const SYLLABLE = 2
const DELAY = 2
/** Below it nothing is understood. */
const AUDIBLE = 0.008
/** Who speaks over so many frames of the end has heard it all. */
const LAST_WORD = 4
/** A pause of so many frames ends a sentence. */
const PAUSE = 6

/** The frames that a text takes, with a pause at each of its marks. */
const spoken = (text: string) =>
  [...text].flatMap((char) => [
    char,
    ...Array<string>(/[\p{L}\p{N}]/u.test(char) ? SYLLABLE - 1 : 1).fill(''),
  ])

interface Sound {
  text: string
  loudness: number
}

export class FakeRoom {
  /** How loud the loudspeaker comes back. */
  echo = 0
  /** How loud music or a fan is, in which recognition finds no words. */
  noise = 0
  live = true
  /** How long the next line takes to open. */
  opening = 0
  /** Characters that recognition takes for others. */
  mishears: Record<string, string> = {}
  /** What was read until its end, and what broke off. */
  readonly read: string[] = []
  recognised = 0
  #frame = 0
  #listeners = new Set<{
    size: number
    blocks: Float32Array[]
    onBlock: (block: Float32Array, rate: number) => void
  }>()
  #clip: { text: string; frames: string[]; leave: (played: boolean) => void } | undefined
  #echoes = new Map<number, Sound>()
  #child: Sound[] = []
  /** What each frame held, by the number that its samples carry. */
  #heard: Sound[] = []
  #results = new Set<(event: AsrStreamResult & { sessionId: string }) => void>()
  #sessions = new Map<string, number[]>()

  readonly open: OpenMicrophone = async (size, onBlock) => {
    const listener = { size, blocks: [], onBlock }
    this.#listeners.add(listener)
    return { close: () => void this.#listeners.delete(listener) }
  }

  readonly play: PlayClip = (bytes) => {
    const text = new TextDecoder().decode(bytes)
    let leave = (_: boolean) => {}
    const done = new Promise<boolean>((resolve) => (leave = resolve))
    const clip = { text, frames: spoken(text), leave }
    this.#clip = clip
    const finish = () => {
      if (this.#clip === clip) {
        this.#clip = undefined
        this.read.push(`${text}✕`)
      }
      leave(clip.frames.length <= LAST_WORD)
    }
    return { done, finish, setVolume: () => {} }
  }

  readonly bridge = {
    synthesizeSpeech: soundOf,
    transcribeAudio: async (wav: Uint8Array) => {
      this.recognised++
      const samples = new Int16Array(wav.slice(44).buffer)
      const frames = []
      for (let at = 0; at + FRAME <= samples.length; at += FRAME) frames.push(numberOf(samples.subarray(at)))
      return this.#understand(frames).text
    },
    onAsrStreamResult: (listener: (event: AsrStreamResult & { sessionId: string }) => void) => {
      this.#results.add(listener)
      return () => void this.#results.delete(listener)
    },
    onAsrStreamError: () => () => {},
    asrStreamStart: async (id: string) => {
      if (!this.live) throw new Error('没有连上')
      const { opening } = this
      this.opening = 0
      if (opening) await new Promise((resolve) => setTimeout(resolve, opening))
      this.#sessions.set(id, [])
      return { ok: true as const }
    },
    asrStreamPush: async (id: string, pcm: Uint8Array<ArrayBuffer>) => {
      const frames = this.#sessions.get(id)
      if (!frames) return false
      frames.push(numberOf(new Int16Array(pcm.slice().buffer)))
      const result = this.#understand(frames)
      if (result.text) this.#results.forEach((tell) => tell({ sessionId: id, ...result }))
      return true
    },
    asrStreamStop: async (id: string) => {
      const frames = this.#sessions.get(id) ?? []
      this.#sessions.delete(id)
      return { ok: true, seconds: 1, result: this.#understand(frames, true) }
    },
  }

  install(more: Parameters<typeof fakeBridge>[0] = {}): void {
    fakeBridge({ ...this.bridge, ...more } as Parameters<typeof fakeBridge>[0])
  }

  /** The child begins to speak; a cough is a sound without words. */
  say(text: string, loudness = 0.1): void {
    this.#child = [...spoken(text), ''].map((char) => ({ text: char === '咳' ? '' : char, loudness }))
  }

  async pass(ms: number): Promise<void> {
    for (let left = ms; left > 0; left -= FRAME_MS) {
      await vi.advanceTimersByTimeAsync(FRAME_MS)
      this.#sound()
      await settled()
    }
  }

  #sound(): void {
    const at = this.#frame++
    const clip = this.#clip
    if (clip) {
      const char = clip.frames.shift()
      if (char === undefined) {
        this.#clip = undefined
        this.read.push(clip.text)
        clip.leave(true)
      } else this.#echoes.set(at + DELAY, { text: char, loudness: this.echo })
    }
    const echo = this.#echoes.get(at) ?? { text: '', loudness: 0 }
    const child = this.#child.shift() ?? { text: '', loudness: 0 }
    const louder = child.loudness >= echo.loudness ? child : echo
    const loudness = Math.hypot(child.loudness, echo.loudness)
    this.#heard.push({ text: louder.text, loudness })
    const frame = new Float32Array(FRAME).fill(Math.hypot(loudness, this.noise))
    // Too soft to count.
    for (let i = 0, rest = at; i < 4; i++, rest = Math.floor(rest / 32))
      frame[i] = ((rest % 32) + 0.5) / 32_767
    for (const listener of this.#listeners) {
      listener.blocks.push(frame)
      if (listener.blocks.length * FRAME < listener.size) continue
      const block = new Float32Array(listener.size)
      listener.blocks.splice(0).forEach((part, i) => block.set(part, i * FRAME))
      listener.onBlock(block, 16_000)
    }
  }

  #understand(frames: readonly number[], final = false): AsrStreamResult {
    const utterances: AsrStreamResult['utterances'] = []
    let quiet = PAUSE
    frames.forEach((frame, i) => {
      const { text, loudness } = this.#heard[frame]!
      quiet = loudness < AUDIBLE ? quiet + 1 : 0
      if (!text || loudness < AUDIBLE) return
      let last = utterances.at(-1)
      const gap = last ? i * FRAME_MS - last.endMs > PAUSE * FRAME_MS : true
      if (!last || gap) {
        if (last) last.definite = true
        utterances.push((last = { text: '', startMs: i * FRAME_MS, endMs: 0, definite: false }))
      }
      last.text += this.mishears[text] ?? text
      last.endMs = (i + 1) * FRAME_MS
    })
    if (final || quiet >= PAUSE) for (const utterance of utterances) utterance.definite = true
    return { text: utterances.map(({ text }) => text).join(''), utterances, final }
  }
}

const numberOf = (samples: Int16Array) =>
  samples[0]! + samples[1]! * 32 + samples[2]! * 32 ** 2 + samples[3]! * 32 ** 3
