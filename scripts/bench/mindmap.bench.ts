// How long a pupil waits for a large mind map, drawn for the first time in a window, and how smoothly it then moves.
import type { Measurement, Row } from './frame'
import { onPage } from './page'

const RUNS = 7

type Functions = {
  drawMap: () => Promise<{ nodes: number; ms: number }>
  dragMap: () => Promise<{ ms: number[]; blank: number[] }>
}

const measure = (): Promise<Row[]> =>
  onPage('src/gallery/drawMap.tsx', async (page) => {
    const ms: number[] = []
    let nodes = 0
    for (let run = 0; run < RUNS; run++) {
      await page.reload()
      const drawn = await page.evaluate(() => (window as unknown as Functions).drawMap())
      nodes = drawn.nodes
      ms.push(drawn.ms)
    }
    const dragged = await page.evaluate(() => (window as unknown as Functions).dragMap())
    return [
      { what: `${nodes} 个节点，直到能拖动`, ms },
      { what: '拖动时的每一帧（对照：不动时）', ...dragged },
    ]
  })

export default { title: '画一张大的思维导图', measure } satisfies Measurement
