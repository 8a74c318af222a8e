/*
 * Answers each posted job with one message: `dataUrl` on success, `problem` on failure.
 */
import { processPixels, type PixelJob } from './pixels'

self.onmessage = ({ data }: MessageEvent<PixelJob>) =>
  void processPixels(data).then(
    (dataUrl) => self.postMessage({ dataUrl }),
    (error: Error) => self.postMessage({ problem: error.message }),
  )
