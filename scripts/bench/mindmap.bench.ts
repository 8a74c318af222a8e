// How long a pupil waits for a large mind map, drawn for the first time in a window.
import type { Measurement, Row } from './frame'
import { onPage } from './page'

const RUNS = 7

type DrawMap = () => Promise<{ nodes: number; ms: number }>

const measure = (): Promise<Row[]> =>
  onPage('src/gallery/drawMap.tsx', async (page) => {
    const ms: number[] = []
    let nodes = 0
    for (let run = 0; run < RUNS; run++) {
      await page.reload()
      const drawn = await page.evaluate(() => (window as unknown as { drawMap: DrawMap }).drawMap())
      nodes = drawn.nodes
      ms.push(drawn.ms)
    }
    return [{ what: `${nodes} 个节点，直到能拖动`, ms }]
  })

export default { title: '画一张大的思维导图', measure } satisfies Measurement
