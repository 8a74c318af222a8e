// A whole analysis of six photos with a service that answers at once: what is left is our own work.
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { monitorEventLoopDelay } from 'node:perf_hooks'
import { setTimeout as wait } from 'node:timers/promises'
import { Worker } from 'node:worker_threads'
import sharp from 'sharp'
import type * as Main from './analysis.entry'
import { inTime, loadMain, timed, type Measurement, type Row } from './frame'

const PHOTOS = 6
const RUNS = 10

/** In a thread of its own. Photos give a page of text, everything else a mind map and a page of HTML. */
const SERVICE = `
const { parentPort } = require('node:worker_threads')
const page = Array.from({ length: 15 }, (_, i) => i + '. 直角边长是 3 和 ' + i + '，求斜边长。').join('\\n')
const html = '<div class="card">直角边的平方和等于斜边的平方。</div>\\n'.repeat(200)
const fence = '\`\`\`'
const board = '第一块：作业内容总结\\n勾股定理。\\n第二块：知识点思维导图\\n' + fence +
  'markmap\\n- 勾股定理\\n  - 斜边\\n' + fence + '\\n' + fence + 'html\\n' + html + fence
const reply = (content) => 'data: ' + JSON.stringify({ choices: [{ delta: { content }, finish_reason: 'stop' }] }) + '\\n\\n'
const server = require('node:http').createServer((request, response) => {
  let size = 0
  request.on('data', (chunk) => (size += chunk.length))
  request.on('end', () => {
    response.writeHead(200, { 'Content-Type': 'text/event-stream' })
    response.end(reply(size > 100000 ? page : board) + 'data: [DONE]\\n\\n')
  })
})
server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port))
`

/** Soft blotches and some grain, so that it weighs as much as a photo of paper. */
async function photo(seed: number): Promise<Buffer> {
  const [width, height] = [2400, 1800]
  const noise = (sigma: number) => ({ type: 'gaussian' as const, mean: 128 + seed, sigma })
  const grain = await sharp({ create: { width, height, channels: 3, background: '#fff', noise: noise(12) } })
    .png({ compressionLevel: 0 })
    .toBuffer()
  return sharp({ create: { width: 60, height: 45, channels: 3, background: '#fff', noise: noise(60) } })
    .resize(width, height, { kernel: 'cubic' })
    .composite([{ input: grain, blend: 'soft-light' }])
    .jpeg({ quality: 92 })
    .toBuffer()
}

async function measure(): Promise<Row[]> {
  const main = await loadMain<typeof Main>('scripts/bench/analysis.entry.ts', 'scripts/setup/windowless.ts')
  // The source runs from the string. On a thread of its own, the service's work doesn't hold up
  // the event loop being measured. It tells photos by weight: a request body over 100000 bytes
  // gets the page of text, a smaller one the mind map and HTML.
  const worker = new Worker(SERVICE, { eval: true })
  // Port 0 lets the system pick a free port, so the number is known only from this first message.
  const port = await new Promise<number>((resolve) => worker.once('message', resolve))
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'pelomi-analysis-'))
  // Whatever goes through console.log is dropped until the finally block puts the function back.
  const { log } = console
  console.log = () => {}
  try {
    main.app.setPath('userData', dir)
    main.setDataRoot(dir)
    const settings = { llmBaseUrl: `http://127.0.0.1:${port}`, llmApiKey: 'bench' }
    fs.writeFileSync(path.join(dir, 'settings.json'), JSON.stringify(settings))
    fs.mkdirSync(path.join(dir, 'images'))
    const names = Array.from({ length: PHOTOS }, (_, i) => `${i}.jpg`)
    for (const [i, name] of names.entries()) {
      fs.writeFileSync(path.join(dir, 'images', name), await photo(i))
    }
    main.registerJobs({ 'analyze-assignment': main.runAnalyze })

    // The control: the same six files, read in a pool with the transcription's concurrency limit,
    // but without any request.
    const decode = () => main.mapPool(names, main.TRANSCRIBE_CONCURRENCY, main.readImageAsModelInput)
    // An image that can't be handled goes out as it is, and then nothing would be compared.
    const sizes = (await decode()).map((url, i) => [
      url.length * 0.75,
      fs.statSync(path.join(dir, 'images', names[i]!)).size,
    ])
    // Four base64 characters carry three bytes, hence the 0.75 above. For a file of 1,000,000
    // bytes, a URL of 1,300,000 characters stands for 975,000, which is over the 900,000 allowed
    // and ends the measurement.
    if (sizes.some(([after, before]) => after! > before! * 0.9))
      throw new Error(`照片没有压缩，测量不算数：${sizes.join('；')}`)
    // Waiting for enqueue alone isn't enough, so the queue is asked about every millisecond until
    // nothing is pending.
    const analyse = async (id: string) => {
      await main.enqueue('analyze-assignment', id, PHOTOS + 1)
      do await wait(1)
      while (main.queueSnapshot().pending)
    }
    const total: number[] = []
    const decoding: number[] = []
    const blocked: number[] = []
    const delay = monitorEventLoopDelay({ resolution: 1 })
    // Starts at -1, so there are 11 rounds, of which the last 10 count.
    for (let run = -1; run < RUNS; run++) {
      const id = `a${run}`
      // Each round gets a new pending assignment under its own id, with the same photos, so no
      // round starts from the result of an earlier one.
      await main.upsertAssignment({
        id,
        date: '2026-03-10',
        subject: '数学',
        type: 'paper',
        title: '练习',
        description: '',
        requirement: '',
        images: { before: names, after: [] },
        analysisStatus: 'pending',
        studyStatus: 'todo',
        meta: {},
        wrongItemIds: [],
        createdAt: 1,
        updatedAt: 1,
      })
      // Taken right before the whole analysis, so both numbers come from the same state of the
      // machine, and before the delay is recorded, so it doesn't count as blocked time.
      const alone = await timed(decode)
      // Without the reset, the maximum of an earlier round would carry over into this one.
      delay.reset()
      delay.enable()
      const whole = await timed(() => inTime('分析的结束', analyse(id)))
      delay.disable()
      // The queue also empties when a job fails, and a failed analysis could pass for a fast one.
      const failed = main.loadJobs().find(({ status }) => status !== 'done')
      if (failed) throw new Error(`分析没有成功，测量不算数：${failed.error}`)
      // The first run loads and warms everything up.
      if (run < 0) continue
      decoding.push(alone)
      total.push(whole)
      // The histogram is in nanoseconds: a maximum of 25,000,000 becomes 25 ms.
      blocked.push(delay.max / 1e6)
    }
    return [
      { what: '整个分析（对照：只解码、压缩这些照片）', ms: total, blank: decoding },
      { what: '其间主进程最长一次没有空', ms: blocked },
    ]
  } finally {
    // Runs after a failure as well. The worker has to be stopped explicitly, since its listening
    // server would keep the process alive.
    console.log = log
    await worker.terminate()
    fs.rmSync(dir, { recursive: true, force: true })
  }
}

export default { title: `分析 ${PHOTOS} 张照片（2400 像素）`, measure } satisfies Measurement
