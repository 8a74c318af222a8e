/** Sends the live picture to the small window beside the page, until the pupil closes it. */
import type { CamWinOptions, PageRect } from '../../common/records/shell'
import { bridge } from '../bridge'
import { drawCameraFrame } from '../camera/drawCameraFrame'
import { currentCameraView } from '../camera/useCameraView'
import type { Ticking } from './ticking'

const FRAME_MS = 200
const LONGEST_SIDE = 480
const QUALITY = 0.55
/** So many frames that found no window: it is closed. */
const GIVE_UP = 3

/** The window opens over the calendar, which nobody needs while working. */
function anchor(): PageRect | null {
  const calendar = document.querySelector('[data-act="datepicker"][data-inline="1"]')
  const { x = 0, y = 0, width = 0, height = 0 } = calendar?.getBoundingClientRect() ?? {}
  if (!width || !height) return null
  return { x: Math.round(x), y: Math.round(y), w: Math.round(width), h: Math.round(height) }
}

export class CameraWindow {
  #stop: (() => void) | undefined
  /** Said as long as there is no picture; the window may still be loading when it is said first. */
  #note = ''
  #canvas: HTMLCanvasElement | undefined

  constructor(
    private readonly ticking: Ticking,
    private readonly video: () => HTMLVideoElement | null,
  ) {}

  open(options: CamWinOptions): void {
    this.#stop?.()
    bridge.camWinOpen(anchor(), options).catch(() => {})
    this.#note = ''
    let missed = 0
    let sending = false
    const stop = this.ticking(FRAME_MS, () => {
      const frame = sending ? undefined : this.#frame()
      if (sending || (!frame && !this.#note)) return
      sending = true
      const sent = frame ? bridge.camWinFrame(frame) : bridge.camWinState(this.#note)
      sent
        .then((shown) => {
          missed = shown ? 0 : missed + 1
          if (missed < GIVE_UP || this.#stop !== stop) return
          stop()
          this.#stop = undefined
        })
        .catch(() => {})
        .finally(() => (sending = false))
    })
    this.#stop = stop
  }

  say(text: string): void {
    this.#note = text
  }

  close(): void {
    if (!this.#stop) return
    this.#stop()
    this.#stop = undefined
    bridge.camWinClose().catch(() => {})
  }

  #frame(): string | undefined {
    const video = this.video()
    this.#canvas ??= document.createElement('canvas')
    if (!video || !drawCameraFrame(this.#canvas, video, currentCameraView(), LONGEST_SIDE)) return undefined
    return this.#canvas.toDataURL('image/jpeg', QUALITY)
  }
}
