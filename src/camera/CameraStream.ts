/** The camera as a device that is opened, shown in a video element, and let go. */
import { createStore } from 'zustand'
import { deviceReason } from '../../common/text/chinese'

export const RETRY = '重试'

export type OpenCamera = (constraints: MediaTrackConstraints) => Promise<MediaStream>

const openCamera: OpenCamera = (video) => navigator.mediaDevices.getUserMedia({ video, audio: false })

const letGo = (stream: MediaStream | undefined) => stream?.getTracks().forEach((track) => track.stop())

export function describeCameraError(error: unknown): string {
  const { name, message } = (error ?? {}) as Partial<Error>
  if (name === 'NotAllowedError') return '摄像头权限被拒绝，请在系统设置中允许本应用使用摄像头'
  if (name === 'NotFoundError') return '未检测到摄像头设备，请检查连接'
  if (name === 'NotReadableError' || /could not start/i.test(message ?? ''))
    return `摄像头正被别的程序用着（比如视频通话）。关掉那个程序，再点「${RETRY}」`
  return `摄像头开启失败：${deviceReason(message ?? '')}`
}

const STARTING = { status: 'starting' as 'starting' | 'on' | 'error', error: '', width: 0, height: 0 }

export class CameraStream {
  /** With the size of its frames once they come. */
  readonly state = createStore(() => STARTING)
  #starts = 0
  #stream: MediaStream | undefined
  #video: HTMLVideoElement | null = null

  /** `describe` words a failure for the pupil. */
  constructor(
    private readonly open: OpenCamera = openCamera,
    private readonly describe = describeCameraError,
  ) {}

  get video(): HTMLVideoElement | null {
    return this.#video
  }

  /** The `ref` of the element that shows the picture. */
  readonly attach = (video: HTMLVideoElement | null): void => {
    this.#video?.removeEventListener('resize', this.#measure)
    this.#video = video
    video?.addEventListener('resize', this.#measure)
    if (video && this.#stream) void this.#play().catch(() => {})
  }

  /** Opens the device, or the system's own choice when that one is gone; an open camera is let go first. */
  async start(deviceId: string, hiRes = false): Promise<void> {
    this.close()
    const start = this.#starts
    const size = hiRes
      ? { width: { ideal: 2048 }, height: { ideal: 1536 } }
      : { width: { ideal: 1280 }, height: { ideal: 720 } }
    const late = () => start !== this.#starts
    try {
      const first = this.open(deviceId ? { ...size, deviceId: { exact: deviceId } } : size)
      const stream = await (deviceId ? first.catch(() => (late() ? undefined : this.open(size))) : first)
      // Permission and device may take seconds, in which the pupil has long closed the dialog.
      if (late()) {
        letGo(stream)
        return
      }
      this.#stream = stream
      stream?.getVideoTracks()[0]?.addEventListener('ended', () => {
        if (!late()) this.#fail(`摄像头断开了，接好以后点「${RETRY}」`)
      })
      await this.#play()
      if (!late()) this.state.setState({ status: 'on' })
      this.#measure()
    } catch (error) {
      if (!late()) this.#fail(this.describe(error))
    }
  }

  close(): void {
    this.#starts++
    letGo(this.#stream)
    this.#stream = undefined
    // An element goes on showing the last frame of a dead stream, which would be photographed.
    if (this.#video) this.#video.srcObject = null
    this.state.setState(STARTING)
  }

  #fail(error: string): void {
    this.close()
    this.state.setState({ status: 'error', error })
  }

  async #play(): Promise<void> {
    if (!this.#video || !this.#stream) return
    // Even the same stream given again would interrupt the playback that has just begun.
    if (this.#video.srcObject !== this.#stream) this.#video.srcObject = this.#stream
    await this.#video.play()
  }

  readonly #measure = (): void => {
    const { videoWidth: width = 0, videoHeight: height = 0 } = this.#video ?? {}
    if (width && height) this.state.setState({ width, height })
  }
}
