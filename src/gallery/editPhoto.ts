/** For measurements in the application's window: what the page does to turn and to cut a stored photo. */
import { bridge } from '../bridge'
import { editPicture } from '../images/editPicture'
import { compressSteps } from '../images/encode'

/** Answers the milliseconds of the work, and the longest time in which the page could do nothing else. */
async function watched(work: () => Promise<unknown>): Promise<{ all: number; longest: number }> {
  const { port1, port2 } = new MessageChannel()
  const start = performance.now()
  let last = start
  let longest = 0
  const tick = () => {
    const now = performance.now()
    longest = Math.max(longest, now - last)
    last = now
  }
  port1.onmessage = () => {
    tick()
    port2.postMessage(0)
  }
  port2.postMessage(0)
  await work()
  tick()
  port1.close()
  return { all: last - start, longest }
}

const editPhoto = {
  turn: (name: string) => watched(() => bridge.turnImage(name, 1)),
  cut: (name: string, x: number, y: number, w: number, h: number) =>
    watched(async () => {
      await bridge.saveImage(
        await editPicture(name, { crop: { x, y, w, h }, steps: compressSteps(4096, 0.9) }),
      )
    }),
}
Object.assign(window, { editPhoto })
