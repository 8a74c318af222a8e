/** Records one clip of sound or video, with pauses, and keeps it until it was handed in. */
import { createStore } from 'zustand'
import { deviceReason } from '../../common/text/chinese'
import { timeDigits } from '../../common/time/labels'
import { plainMessage } from '../bridge'
import { AUDIO_EXTENSIONS, VIDEO_EXTENSIONS } from './attachments'

export type ClipKind = 'audio' | 'video'
/**
 * A recording goes from idle to recording, back and forth with paused, then to done and saving. A
 * refused clip returns from saving to done, and error can be left by starting again.
 */
type ClipStatus = 'idle' | 'recording' | 'paused' | 'done' | 'saving' | 'error'

export interface ClipState {
  status: ClipStatus
  seconds: number
  error: string
  supported: boolean
  /** What the camera sees. */
  stream?: MediaStream
  /** The address of the finished clip. */
  preview?: string
}

/** Stores a file and notes it in the assignment; fails with a sentence. */
export type KeepClip = (label: string, clip: Blob) => Promise<void>

/**
 * Ordered by preference: start takes the first type the browser supports, and leaves the choice to
 * the browser when none fits.
 */
const RECORDER_MIME_CANDIDATES: Readonly<Record<ClipKind, string[]>> = {
  video: ['video/webm;codecs=vp9,opus', 'video/webm;codecs=vp8,opus', 'video/webm'],
  audio: ['audio/webm;codecs=opus', 'audio/webm'],
}
/**
 * The recorder hands over its data in slices of this length instead of in one piece at the end.
 */
const SLICE_MS = 200
const TICK_MS = 250

const two = (n: number) => String(n).padStart(2, '0')

/**
 * Minutes aren't carried into hours: 75 gives 01:15 and 3600 gives 60:00. It expects whole
 * seconds.
 */
export const clipClock = (seconds: number): string => `${two(Math.floor(seconds / 60))}:${two(seconds % 60)}`

/**
 * The first eight digits of the time and the rest become two groups, parted by a dash.
 */
export function recordingFileName(label: string, extension: string, time = new Date()): string {
  const digits = timeDigits(time)
  return `${label}-${digits.slice(0, 8)}-${digits.slice(8)}.${extension}`
}

/**
 * Takes the subtype without its x- prefix and parameters: video/webm;codecs=vp8,opus gives webm
 * and audio/x-wav gives wav. An empty type falls back to webm.
 */
export const clipExtension = (type: string): string =>
  /\/(?:x-)?([^;]+)/.exec(type)?.[1]?.trim().toLowerCase() || 'webm'

const REASONS: Readonly<Record<string, string>> = {
  NotAllowedError: '系统没有允许使用，请在系统的隐私设置里打开',
  NotFoundError: '没有找到设备，请检查有没有接好',
  NotReadableError: '它正被别的程序占着，请先关掉那个程序',
}
/**
 * The error's name decides first; other errors are worded from their message.
 */
const reasonOf = (error: unknown): string =>
  REASONS[(error as Error).name] ?? deviceReason(plainMessage(error))

export class ClipRecorder {
  readonly state = createStore<ClipState>(() => ({ status: 'idle', seconds: 0, error: '', supported: true }))
  /**
   * The request that is under way, shared by callers so that the pupil isn't asked for the devices
   * twice.
   */
  #opening: Promise<MediaStream | undefined> | undefined
  /**
   * Set from a successful start until the stop event was handled, which is later than the call of
   * stop.
   */
  #recorder: MediaRecorder | undefined
  #clip: Blob | undefined
  #closed = false
  /** Counts up when the window goes away, so that devices which open after that are let go of. */
  #sitting = 0
  /**
   * Whole seconds from the stretches before the last pause; #since is the clock reading at which
   * the present stretch began.
   */
  #earlier = 0
  #since = 0
  #tick: ReturnType<typeof setInterval> | undefined

  constructor(
    readonly kind: ClipKind,
    private readonly keep: KeepClip,
  ) {}

  /** Whether closing now would lose something. */
  get holdsClip(): boolean {
    return ['recording', 'paused', 'done', 'saving'].includes(this.state.getState().status)
  }

  /** Opens the devices, or answers those that are open. */
  open(): Promise<MediaStream | undefined> {
    const { stream } = this.state.getState()
    // One ended track, as after a device was unplugged, makes the whole stream useless and leads
    // to a new request.
    if (stream?.getTracks().every(({ readyState }) => readyState === 'live')) return Promise.resolve(stream)
    if (this.#opening) return this.#opening
    const opening = this.#request().finally(() => {
      // leave may have cleared this and a later open may have put its own request here, which an
      // older one mustn't erase.
      if (this.#opening === opening) this.#opening = undefined
    })
    return (this.#opening = opening)
  }

  async start(): Promise<void> {
    this.state.setState({ error: '' })
    const stream = await this.open()
    // Opening can take as long as the pupil needs to answer the permission prompt. By then the
    // recorder may be closed, or another start may have won. When no stream came because opening
    // failed, #request has already reported it.
    if (!stream || this.#closed || this.#recorder) return
    // The earlier clip goes only now, so a failure to open the devices doesn't cost it.
    this.#dropClip()
    try {
      const mimeType = RECORDER_MIME_CANDIDATES[this.kind].find((type) => MediaRecorder.isTypeSupported(type))
      const recorder = new MediaRecorder(stream, mimeType ? { mimeType } : {})
      // Each recorder has its own list, so late data can't end up in another clip.
      const chunks: Blob[] = []
      recorder.ondataavailable = ({ data }) => {
        if (data.size > 0) chunks.push(data)
      }
      recorder.onstop = () => this.#ended(recorder, chunks)
      recorder.start(SLICE_MS)
      // Kept only after start succeeded; a recorder that threw would otherwise block the next
      // attempt.
      this.#recorder = recorder
      this.#earlier = 0
      this.#run()
    } catch (error) {
      this.#letGo()
      this.#fail(`开始录制失败：${plainMessage(error)}`)
    }
  }

  pause(): void {
    if (this.state.getState().status !== 'recording') return
    // Must be read before the state changes, as the clock runs on. Fractions are dropped here:
    // pausing after 3.9 seconds carries 3 over.
    this.#earlier = this.#seconds()
    clearInterval(this.#tick)
    this.#recorder?.pause()
    this.state.setState({ status: 'paused', seconds: this.#earlier })
  }

  resume(): void {
    if (this.state.getState().status !== 'paused') return
    this.#recorder?.resume()
    this.#run()
  }

  stop(): void {
    // Without a recorder the comparison holds and the optional call does nothing. The clip isn't
    // ready on return; #ended builds it when the stop event arrives.
    if (this.#recorder?.state !== 'inactive') this.#recorder?.stop()
  }

  /** Nobody is seen or heard from a closed window; what was recorded until then can be handed in. */
  leave(): void {
    this.#sitting++
    // The next open must ask anew, since the stream of the old request will be stopped on arrival.
    this.#opening = undefined
    this.stop()
    this.#letGo()
  }

  again(): void {
    this.#dropClip()
    this.state.setState({ status: 'idle', seconds: 0, error: '' })
  }

  async submit(): Promise<boolean> {
    const clip = this.#clip
    if (!clip) {
      this.state.setState({ error: '还没有可以提交的录制' })
      return false
    }
    const label = recordingFileName(this.kind === 'video' ? '录像' : '录音', clipExtension(clip.type))
    // When keeping fails, the status returns to done, so the same clip can be submitted again.
    return this.#save(clip, label, 'done')
  }

  /** A clip that the pupil has already; what he has recorded here stays when it is refused. */
  async submitFile(file: File): Promise<boolean> {
    // Compared in lower case, so Song.MP3 passes as mp3.
    const extension = file.name.slice(file.name.lastIndexOf('.') + 1).toLowerCase()
    if (!(this.kind === 'audio' ? AUDIO_EXTENSIONS : VIDEO_EXTENSIONS).includes(extension)) {
      const wanted = this.kind === 'audio' ? '音频文件（mp3 / wav / m4a…）' : '视频文件（mp4 / mov…）'
      this.state.setState({ error: `请选择一段${wanted}` })
      return false
    }
    return this.#save(file, file.name, this.#clip ? 'done' : 'idle')
  }

  /** Lets go of everything; a clip that wasn't handed in is gone. */
  close(): void {
    // Set before stopping, because the stop event comes later and would otherwise create a preview
    // address that nobody revokes.
    this.#closed = true
    clearInterval(this.#tick)
    this.stop()
    this.#letGo()
    this.#dropClip()
  }

  async #request(): Promise<MediaStream | undefined> {
    // Typed as always there, but missing where the browser doesn't trust the page.
    const devices = navigator.mediaDevices as MediaDevices | undefined
    if (!devices?.getUserMedia || typeof MediaRecorder === 'undefined') {
      this.state.setState({ supported: false })
      this.#fail('当前环境不支持录制（需在客户端里用）')
      return undefined
    }
    const sitting = this.#sitting
    try {
      const video = this.kind === 'video' && { facingMode: 'user' }
      const stream = await devices.getUserMedia({ audio: { echoCancellation: true }, video })
      // This stream never reached the state, so #letGo couldn't find it; its tracks have to be
      // stopped here.
      if (this.#closed || sitting !== this.#sitting) {
        stream.getTracks().forEach((track) => track.stop())
        return undefined
      }
      this.state.setState({ stream })
      return stream
    } catch (error) {
      this.#fail(`打不开${this.kind === 'video' ? '摄像头 / 麦克风' : '麦克风'}：${reasonOf(error)}`)
      return undefined
    }
  }

  /**
   * Begins a stretch, for start as well as resume. #earlier must be set beforehand.
   */
  #run(): void {
    this.#since = performance.now()
    this.state.setState({ status: 'recording', seconds: this.#earlier })
    // Each tick reads the clock again instead of adding to a count, so delayed ticks lose no time.
    this.#tick = setInterval(() => this.state.setState({ seconds: this.#seconds() }), TICK_MS)
  }

  /**
   * With 12 seconds from before and 3.7 in this stretch it gives 15.
   */
  #seconds = () => this.#earlier + Math.floor((performance.now() - this.#since) / 1000)

  /**
   * The one place where a clip comes into being, whether the pupil pressed stop, the window went
   * away or the recording ended by itself.
   */
  #ended(recorder: MediaRecorder, chunks: Blob[]): void {
    this.#recorder = undefined
    clearInterval(this.#tick)
    // The camera and microphone are released as soon as the recording ends; the preview plays from
    // the blob.
    this.#letGo()
    if (this.#closed) return
    const clip = new Blob(chunks, { type: recorder.mimeType || `${this.kind}/webm` })
    this.#clip = clip
    this.state.setState({ status: 'done', preview: URL.createObjectURL(clip) })
  }

  /**
   * Takes the status to return to when keeping fails. After success the status stays at saving,
   * and the caller is expected to close the recorder.
   */
  async #save(source: Blob, label: string, otherwise: ClipStatus): Promise<boolean> {
    // A second press while the first is under way would hand the clip in twice.
    if (this.state.getState().status === 'saving') return false
    this.state.setState({ status: 'saving', error: '' })
    try {
      await this.keep(label, source)
      return true
    } catch (error) {
      this.state.setState({ status: otherwise, error: plainMessage(error) })
      return false
    }
  }

  #fail(error: string): void {
    if (!this.#closed) this.state.setState({ status: 'error', error })
  }

  #letGo(): void {
    this.state
      .getState()
      .stream?.getTracks()
      .forEach((track) => track.stop())
    // Cleared so that the view drops the picture and open doesn't answer a stopped stream.
    this.state.setState({ stream: undefined })
  }

  #dropClip(): void {
    const { preview } = this.state.getState()
    // The address keeps the blob in memory until it is revoked.
    if (preview) URL.revokeObjectURL(preview)
    this.#clip = undefined
    this.state.setState({ preview: undefined })
  }
}
