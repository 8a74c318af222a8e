// One request from a page to the main process and back.
import { buildHostApp } from '../../test/fixtures/host-app/build'
import { launch } from '../../test/app/harness'
import type { Measurement, Row } from './frame'

type Bridge = { invoke(channel: string, ...args: unknown[]): Promise<unknown> }

async function measure(): Promise<Row[]> {
  const app = await launch({ main: await buildHostApp() })
  const page = await app.page()
  // A page's clock is coarse, so one sample is the mean of several requests in a row.
  const sample = (bytes: number, requests: number, samples: number) =>
    page.evaluate(
      async ([size, count, runs]) => {
        const { bridge } = window as unknown as { bridge: Bridge }
        const data = new Uint8Array(size)
        const results: number[] = []
        for (let run = -1; run < runs; run++) {
          const start = performance.now()
          for (let i = 0; i < count; i++) await bridge.invoke('run', 'return args[0].length', data)
          if (run >= 0) results.push((performance.now() - start) / count)
        }
        return results
      },
      [bytes, requests, samples] as const,
    )
  return [
    { what: '1 KB', ms: await sample(1024, 100, 15) },
    { what: '10 MB', ms: await sample(10 * 1024 * 1024, 1, 15) },
  ]
}

export default { title: '页面到主进程的一次请求', measure } satisfies Measurement
