// One request from a page to the main process and back.
import { launchHostApp } from '../../test/fixtures/host-app/drive'
import type { Measurement, Row } from './frame'

const MB = 1024 * 1024

async function measure(): Promise<Row[]> {
  const app = await launchHostApp()
  const { id } = await app.window()
  // A page's clock is coarse, so one sample is the mean of several requests in a row. No debugger takes part: it would
  // get a copy of every message as text, which takes longer than the message itself.
  const sample = async (bytes: number, requests: number, samples: number) =>
    (await app.control.evaluate(
      id,
      `(async () => {
        const data = new Uint8Array(${bytes})
        const results = []
        for (let run = -1; run < ${samples}; run++) {
          const start = performance.now()
          for (let i = 0; i < ${requests}; i++) await bridge.invoke('run', 'return args[0].length', data)
          if (run >= 0) results.push((performance.now() - start) / ${requests})
        }
        return results
      })()`,
    )) as number[]
  return [
    { what: '1 KB', ms: await sample(1024, 100, 15) },
    { what: '10 MB', ms: await sample(10 * MB, 1, 15) },
    { what: '200 MB', ms: await sample(200 * MB, 1, 3) },
  ]
}

export default { title: '页面到主进程的一次请求', measure } satisfies Measurement
