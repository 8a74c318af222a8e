// How long a reply of 20 KB with 60 formulas blocks the page while it arrives in 400 pieces.
import type { Measurement, Row } from './frame'
import { onPage } from './page'

/**
 * Streams replies in a built page and turns the times that each run returns into rows: their sum,
 * their maximum, and the sum for a reply twice as long. The runs follow one another in the same
 * page, so later ones find it warm.
 */
const RUNS = 7
const PIECES = 400
const SECTIONS = 15

type StreamReply = (sections: number, pieces: number) => number[]

const measure = (): Promise<Row[]> =>
  onPage('src/gallery/streamReply.tsx', async (page) => {
    const stream = (sections: number, pieces: number) =>
      page.evaluate(
        ([sections, pieces]) =>
          (window as unknown as { streamReply: StreamReply }).streamReply(sections!, pieces!),
        [sections, pieces],
      )
    const sum = (ms: number[]) => ms.reduce((all, one) => all + one, 0)
    // Fonts and the compiler warm up.
    await stream(SECTIONS, PIECES)
    const [all, longest, double]: number[][] = [[], [], []]
    for (let run = 0; run < RUNS; run++) {
      const ms = await stream(SECTIONS, PIECES)
      all!.push(sum(ms))
      longest!.push(Math.max(...ms))
      // Sections and pieces double together, to 30 and 800, so a piece stays about the same size.
      double!.push(sum(await stream(SECTIONS * 2, PIECES * 2)))
    }
    return [
      { what: '整条回复一共占用页面', ms: all! },
      { what: '最长的一次', ms: longest! },
      { what: '两倍长的回复（对照：原来的长度）', ms: double!, blank: all },
    ]
  })

export default { title: `回复一段段到达（20 KB、60 个公式、${PIECES} 段）`, measure } satisfies Measurement
