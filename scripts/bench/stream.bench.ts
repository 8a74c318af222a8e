// How long a piece of a model's reply takes from the service's write to the caller, while 20 replies stream.
import { Worker } from 'node:worker_threads'
import type * as Client from '../../main/services/llmClient'
import { loadMain, type Measurement, type Row } from './frame'

const REPLIES = 20
const ROUNDS = 10

/** A service in a thread of its own, whose pieces say when they were written. */
const SERVICE = `
const { parentPort } = require('node:worker_threads')
const server = require('node:http').createServer((request, response) => {
  request.resume()
  response.writeHead(200, { 'Content-Type': 'text/event-stream' })
  let left = 40
  const next = () => {
    if (!left--) return response.end('data: [DONE]\\n\\n')
    const delta = { content: process.hrtime.bigint() + ' ' }
    response.write('data: ' + JSON.stringify({ choices: [{ delta }] }) + '\\n\\n')
    setTimeout(next, 5 + Math.random() * 20)
  }
  setTimeout(next, Math.random() * 50)
})
server.listen(0, '127.0.0.1', () => parentPort.postMessage(server.address().port))
`

const since = (written: string) => Number(process.hrtime.bigint() - BigInt(written)) / 1e6

/** Reads a reply with nothing of ours in the way and answers the delay of its first piece. */
async function plainRead(url: string): Promise<number> {
  const response = await fetch(`${url}/chat/completions`, { method: 'POST', body: '{}' })
  let first = 0
  for await (const chunk of response.body!) {
    const written = /\d{8,}/.exec(Buffer.from(chunk as Uint8Array).toString())?.[0]
    if (written) first ||= since(written)
  }
  return first
}

async function measure(): Promise<Row[]> {
  const { SiliconFlowClient } = await loadMain<typeof Client>('main/services/llmClient.ts')
  const worker = new Worker(SERVICE, { eval: true })
  const port = await new Promise<number>((resolve) => worker.once('message', resolve))
  const url = `http://127.0.0.1:${port}`
  const client = new SiliconFlowClient(url, 'k')
  const read = async () => {
    const delays: number[] = []
    await client.chat([{ role: 'user', content: '你好' }], {
      onDelta: (piece) => delays.push(since(piece.trim())),
    })
    return delays
  }
  const together = <T>(start: () => Promise<T>) => Promise.all(Array.from({ length: REPLIES }, start))

  const [first, all, blank]: number[][] = [[], [], []]
  // The first round opens the connections and warms the code up.
  await together(read)
  for (let round = 0; round < ROUNDS; round++) {
    for (const delays of await together(read)) {
      first!.push(delays[0]!)
      all!.push(...delays)
    }
    blank!.push(...(await together(() => plainRead(url))))
  }
  await worker.terminate()
  return [
    { what: '第一个字从服务写出到交给调用者（对照：只读不解析）', ms: first!, blank },
    { what: '每一小段', ms: all! },
  ]
}

export default { title: `流式回复（${REPLIES} 路同时）`, measure } satisfies Measurement
