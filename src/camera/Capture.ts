/** The pile of pictures that is being made with the camera and from the disk, until it is handed in. */
import { createStore } from 'zustand'
import { NOT_SHOWN, noPictureText, PHONE_FORMAT } from '../../common/images/notices'
import { bridge, plainMessage } from '../bridge'
import { compressImage, compressSteps, editPixels, rotateDataUrl, type Turn } from '../images/encode'
import { isPhoto } from '../images/dataUrl'
import { readPicture } from '../images/readPicture'
import { isDataUrl } from '../images/references'
import { pixelBox } from '../photo/cutOut'
import type { Rect } from '../ui/chrome/windowMode'

/** The longest side of what is kept. */
export const CAPTURE_MAX_SIDE = 2048
/** In characters of the data URL. */
const CAPTURE_MAX_BYTES = 3 * 1024 * 1024
const QUALITY = 0.9

export type Pending = { id: number; value: string }

/** A box in parts of the frame as whole pixels; none when hardly anything would be left. */
export function cropOf(box: Rect | null, width: number, height: number): Rect | undefined {
  if (!box || box.w <= 0.02 || box.h <= 0.02) return undefined
  const crop = pixelBox(box, { w: width, h: height })
  return crop.w > 1 && crop.h > 1 ? crop : undefined
}

/** A file as a picture that can be marked; one without a type may still be one. */
async function pictureFrom(file: File): Promise<{ value: string } | { problem: string }> {
  const isOther = file.type && !isPhoto(file)
  const small =
    !isOther && (await compressImage(file, CAPTURE_MAX_SIDE, QUALITY, CAPTURE_MAX_BYTES).catch(() => ''))
  if (small) return { value: small }
  // A stick that was pulled out, or a file that was moved since.
  const start = await file
    .slice(0, 1024)
    .arrayBuffer()
    .catch(() => null)
  if (!start) return { problem: '有一张图片读不到了：U 盘拔掉了，或者文件被移走了。请重新选一次' }
  const otherwise = isOther ? `选的文件不是图片。${PHONE_FORMAT}` : NOT_SHOWN
  return { problem: noPictureText(new Uint8Array(start), otherwise) }
}

export class Capture {
  readonly state = createStore(() => ({
    pictures: [] as readonly Pending[],
    /** A shot or files are being stored. */
    busy: false,
    /** The picture whose turned or edited version is being stored. */
    changing: 0,
    message: '',
  }))
  #lastId = 0

  constructor(
    private readonly mode: 'save' | 'data',
    private readonly max = Infinity,
  ) {}

  get full(): boolean {
    return this.state.getState().pictures.length >= this.max
  }

  get values(): string[] {
    return this.state.getState().pictures.map(({ value }) => value)
  }

  say(message: string): void {
    this.state.setState({ message })
  }

  remove(id: number): void {
    this.state.setState(({ pictures }) => ({
      pictures: pictures.filter((one) => one.id !== id),
      message: '',
    }))
  }

  /** Keeps what the canvas shows now: of it only the box, turned as the settings ask. */
  async shoot(frame: HTMLCanvasElement, box: Rect | null, turn: Turn | 0): Promise<void> {
    if (this.state.getState().busy) return
    if (this.full) {
      this.say(`最多 ${this.max} 张，先删掉一张再拍`)
      return
    }
    this.state.setState({ busy: true, message: '' })
    try {
      const shot = await editPixels({
        source: await createImageBitmap(frame),
        crop: cropOf(box, frame.width, frame.height),
        turn: turn || undefined,
        steps: compressSteps(CAPTURE_MAX_SIDE, QUALITY),
        limit: CAPTURE_MAX_BYTES,
      })
      await this.#add(shot)
    } catch (error) {
      this.say(`这张没存下来，再拍一次试试（${plainMessage(error)}）`)
    }
    this.state.setState({ busy: false })
  }

  async addFiles(files: readonly File[]): Promise<void> {
    if (this.state.getState().busy || files.length === 0) return
    this.state.setState({ busy: true, message: '' })
    /** One sentence for each reason, in the order in which they came up. */
    const problems = new Set<string>()
    try {
      for (const file of files) {
        if (this.full) {
          problems.add(`最多 ${this.max} 张，先删掉一张再加`)
          break
        }
        const picture = await pictureFrom(file)
        if ('problem' in picture) problems.add(picture.problem)
        else await this.#add(picture.value)
      }
    } catch (error) {
      problems.add(`这张图片没加进来，再试一次（${plainMessage(error)}）`)
    }
    this.state.setState({ busy: false, message: [...problems].join('；') })
  }

  async turn({ id, value }: Pending, direction: Turn): Promise<void> {
    if (this.state.getState().changing) return
    this.state.setState({ changing: id, message: '' })
    try {
      const type = isDataUrl(value) ? undefined : 'image/jpeg'
      const turned = await rotateDataUrl(await readPicture(value), direction, type)
      if (!turned) throw new Error()
      await this.#replace(id, turned)
    } catch {
      this.say('这一转没存住（照片还是转之前那样），再点一次试试')
    }
    this.state.setState({ changing: 0 })
  }

  async edited(id: number, dataUrl: string): Promise<void> {
    this.state.setState({ changing: id, message: '' })
    await this.#replace(id, dataUrl).catch(() => this.say('编辑后没存住，再试一次'))
    this.state.setState({ changing: 0 })
  }

  async #add(dataUrl: string): Promise<void> {
    const picture = { id: ++this.#lastId, value: await this.#keep(dataUrl) }
    this.state.setState(({ pictures }) => ({ pictures: [...pictures, picture] }))
  }

  /** A picture that was deleted meanwhile stays deleted. */
  async #replace(id: number, dataUrl: string): Promise<void> {
    const value = await this.#keep(dataUrl)
    this.state.setState(({ pictures }) => ({
      pictures: pictures.map((one) => (one.id === id ? { id, value } : one)),
    }))
  }

  async #keep(dataUrl: string): Promise<string> {
    if (this.mode === 'data') return dataUrl
    const name = await bridge.saveImage(dataUrl)
    if (!name) throw new Error('落盘没返回文件名')
    return name
  }
}
