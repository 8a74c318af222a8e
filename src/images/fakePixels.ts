/** A picture and canvases for tests, which have no pixels: they tell what was encoded. */
import { vi } from 'vitest'
import { processPixels, type PixelJob } from './pixels'

/** Every picture decodes at this size. Undone by `vi.unstubAllGlobals`. */
export function fakePixels(size = { width: 400, height: 300 }) {
  const encoded: string[] = []
  const context = new Proxy({}, { get: () => () => {}, set: () => true })
  class FakeCanvas {
    constructor(
      readonly width: number,
      readonly height: number,
    ) {}
    getContext = () => context
    /** The length of the data URL stands for its width. */
    convertToBlob({ type, quality }: { type: string; quality: number }) {
      encoded.push(`${this.width}x${this.height} ${type} ${quality}`)
      return Promise.resolve(new Blob(['A'.repeat(this.width)], { type }))
    }
  }
  class FakeReader {
    result = ''
    onload = () => {}
    readAsDataURL({ type, size }: Blob) {
      this.result = `data:${type};base64,${'A'.repeat(size)}`
      queueMicrotask(() => this.onload())
    }
  }
  class FakeWorker {
    onmessage: (event: { data: unknown }) => void = () => {}
    terminate() {}
    postMessage(job: PixelJob) {
      void processPixels(job).then(
        (dataUrl) => this.onmessage({ data: { dataUrl } }),
        (error: Error) => this.onmessage({ data: { problem: error.message } }),
      )
    }
  }
  vi.stubGlobal('OffscreenCanvas', FakeCanvas)
  vi.stubGlobal('FileReader', FakeReader)
  vi.stubGlobal('Worker', FakeWorker)
  vi.stubGlobal('createImageBitmap', () => Promise.resolve({ ...size, close: () => {} }))
  vi.stubGlobal('ImageBitmap', class {})
  // Not every Node has it.
  Object.assign(Uint8Array, {
    fromBase64: (text: string) => Uint8Array.from(atob(text), (char) => char.charCodeAt(0)),
  })
  return encoded
}
