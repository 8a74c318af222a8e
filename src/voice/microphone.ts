/** The microphone as a device that is opened, delivers blocks of sound, and is let go. */
import { deviceReason } from '../../common/text/chinese'
import { SPEECH_RATE } from './audio'

interface Microphone {
  close(): void
}

/** Sound arrives in blocks of the asked size, with the rate at which it was really taken. */
type OnBlock = (samples: Float32Array, rate: number) => void
/** `onLost` tells that the device is gone, as when its plug is pulled. */
export type OpenMicrophone = (blockSize: number, onBlock: OnBlock, onLost: () => void) => Promise<Microphone>

const openMicrophone: OpenMicrophone = async (blockSize, onBlock, onLost) => {
  const stream = await navigator.mediaDevices.getUserMedia({
    audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true },
  })
  const tracks = stream.getTracks()
  const letGo = () => tracks.forEach((track) => track.stop())
  // A track that we stop ourselves says nothing.
  tracks.forEach((track) => track.addEventListener('ended', onLost))
  try {
    const context = new AudioContext({ sampleRate: SPEECH_RATE })
    if (context.state === 'suspended') void context.resume().catch(() => {})
    const source = context.createMediaStreamSource(stream)
    const blocks = context.createScriptProcessor(blockSize, 1, 1)
    // The graph only runs when it leads to the output, and nobody wants to hear himself.
    const silence = context.createGain()
    silence.gain.value = 0
    blocks.onaudioprocess = ({ inputBuffer }) =>
      onBlock(new Float32Array(inputBuffer.getChannelData(0)), context.sampleRate)
    source.connect(blocks).connect(silence).connect(context.destination)
    return {
      close: () => {
        blocks.onaudioprocess = null
        for (const node of [source, blocks, silence]) node.disconnect()
        letGo()
        void context.close().catch(() => {})
      },
    }
  } catch (error) {
    letGo()
    throw error
  }
}

/** A headset without a cable takes five seconds; some drivers never answer. */
const PATIENCE_MS = 15_000

/**
 * Opens the microphone once, however often it is asked for, and lets go of one that arrives after it was closed:
 * permission and device may take seconds, in which the pupil has long gone elsewhere.
 */
export class MicrophoneLine {
  #starts = 0
  #opening: Promise<boolean> | undefined
  #microphone: Microphone | undefined

  constructor(private readonly open: OpenMicrophone = openMicrophone) {}

  /** Whether it is open or about to be. */
  get wanted(): boolean {
    return !!this.#opening
  }

  /** Answers false when it was closed in the meantime. */
  start(blockSize: number, onBlock: OnBlock, onLost = () => {}): Promise<boolean> {
    return (this.#opening ??= this.#open(++this.#starts, blockSize, onBlock, onLost))
  }

  async #open(start: number, blockSize: number, onBlock: OnBlock, onLost: () => void): Promise<boolean> {
    const current = () => start === this.#starts
    const opened = this.open(
      blockSize,
      (samples, rate) => {
        if (current()) onBlock(samples, rate)
      },
      () => {
        if (current()) onLost()
      },
    ).then((microphone) => {
      if (current()) this.#microphone = microphone
      else microphone.close()
      return current()
    })
    let giveUp: ReturnType<typeof setTimeout> | undefined
    const tooLate = new Promise<never>((_, reject) => {
      giveUp = setTimeout(() => reject(new Error('它一直没有反应，请再试一次')), PATIENCE_MS)
    })
    try {
      return await Promise.race([opened, tooLate])
    } catch (error) {
      if (!current()) return false
      this.close()
      throw error
    } finally {
      clearTimeout(giveUp)
    }
  }

  close(): void {
    this.#starts++
    this.#opening = undefined
    this.#microphone?.close()
    this.#microphone = undefined
  }
}

const SENTENCES: Record<string, string> = {
  NotAllowedError: '麦克风被挡住了：请在系统的隐私设置里允许本应用使用麦克风',
  SecurityError: '麦克风被挡住了：请在系统的隐私设置里允许本应用使用麦克风',
  NotFoundError: '没找到麦克风：请确认电脑上插好了录音设备',
  DevicesNotFoundError: '没找到麦克风：请确认电脑上插好了录音设备',
  NotReadableError: '麦克风被别的程序占着：请先关掉正在录音的软件',
  TrackStartError: '麦克风被别的程序占着：请先关掉正在录音的软件',
}

export function describeMicError(error: unknown): string {
  // Typed as always there, but missing on pages that the browser doesn't trust.
  if (!(navigator.mediaDevices as MediaDevices | undefined)?.getUserMedia) {
    return '这个页面不能调用麦克风：请在应用内打开（不是浏览器里的普通网页）'
  }
  const { name = '', message = '' } = (error ?? {}) as Partial<Error>
  return SENTENCES[name] ?? `麦克风打不开：${message ? deviceReason(message) : '未知原因'}`
}
