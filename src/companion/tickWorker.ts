/** Says once in a while that the time has come. */
self.onmessage = ({ data }: MessageEvent<number>) => void setInterval(() => self.postMessage(null), data)
