/** Timers of a hidden or covered window are slowed down, those of a worker are not. */
import TickWorker from './tickWorker?worker&inline'

export type Ticking = (ms: number, tick: () => void) => () => void

export const ticking: Ticking = (ms, tick) => {
  const worker = new TickWorker()
  worker.onmessage = tick
  worker.postMessage(ms)
  return () => {
    worker.onmessage = null
    worker.terminate()
  }
}
