// From the start of the process to the first painted frame, against the browser alone with an empty page.
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { BUILD } from '../setup/root.mjs'
import { findBrowser } from '../setup/system.mjs'
import { inTime, type Measurement, type Row } from './frame'

const RUNS = 9
/**
 * The inner callback runs one frame after the outer one, so the request goes out once the first
 * frame has had its turn to be painted.
 */
const BLANK = `<!doctype html><title>-</title><script>
requestAnimationFrame(() => requestAnimationFrame(() => fetch('/painted')))</script>`

async function end(child: ChildProcess): Promise<void> {
  // Both are null only while the process runs. For one that has already ended, the exit event
  // would not come again and the wait would never finish.
  if (child.exitCode === null && child.signalCode === null) {
    child.kill('SIGTERM')
    await once(child, 'exit')
  }
  await wait(300)
}

async function openApplication(data: string): Promise<number> {
  const start = performance.now()
  const child = spawn(process.execPath, [join(BUILD, 'host/main.cjs'), `--user-data-dir=${data}`], {
    env: { ...process.env, DISPLAY: undefined },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  // Settles with whichever comes first, the line about the first frame or the exit. The exit that
  // `end` causes later changes nothing, as the promise is already settled by then.
  const painted = new Promise<number>((resolve, reject) => {
    let output = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      // Collected rather than checked piece by piece, because the marker may arrive split over two
      // chunks; it also gives the error its text.
      output += text
      if (output.includes('首帧就绪')) resolve(performance.now() - start)
    })
    child.once('exit', () => reject(new Error(`The application ended early:\n${output}`)))
  })
  try {
    return await inTime('应用的首帧', painted)
  } finally {
    await end(child)
  }
}

async function openBlank(profile: string): Promise<number> {
  // A placeholder until the browser is started: the server looks the variable up at each request,
  // so it calls whatever function is there by then.
  let painted = () => {}
  const server = createServer((request, response) => {
    if (request.url === '/painted') painted()
    response.setHeader('Content-Type', 'text/html')
    response.end(request.url === '/' ? BLANK : '')
  })
  // Listening before the clock starts keeps the server's own start out of the browser's time, and
  // the port is needed for the address.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  const start = performance.now()
  const child = spawn(
    findBrowser() ?? 'chromium',
    [
      '--headless=new',
      '--disable-gpu',
      '--no-first-run',
      '--disable-background-networking',
      '--disable-component-update',
      '--disable-sync',
      '--disable-quic',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
      // Headless Chromium closes at once unless something may still be asked of it.
      '--remote-debugging-port=0',
      `--user-data-dir=${profile}`,
      `--app=http://127.0.0.1:${port}/`,
    ],
    { stdio: 'ignore' },
  )
  try {
    // Nothing is awaited between the spawn and this, so neither the request nor an early exit can
    // slip by before there is someone to hear it.
    const shown = new Promise<number>((resolve, reject) => {
      painted = () => resolve(performance.now() - start)
      child.once('exit', () => reject(new Error('The browser ended early')))
    })
    return await inTime('空白页的首帧', shown)
  } finally {
    await end(child)
    // A connection the browser kept open would otherwise hold up the closing of the server.
    server.closeAllConnections()
    server.close()
  }
}

async function measure(): Promise<Row[]> {
  const dir = mkdtempSync(join(tmpdir(), 'pelomi-open-'))
  const [data, profile] = [join(dir, 'data'), join(dir, 'blank')]
  const row = { what: '主窗口', ms: [] as number[], blank: [] as number[] }
  try {
    // The first run of each makes its profile, which a user's second start already has.
    await openApplication(data)
    await openBlank(profile)
    // The two take turns, so a machine that slows down or warms up meanwhile affects both columns
    // alike. They also reuse the same two profiles, which the runs above have filled.
    for (let run = 0; run < RUNS; run++) {
      row.ms.push(await openApplication(data))
      row.blank.push(await openBlank(profile))
    }
    return [row]
  } finally {
    rmSync(dir, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 })
  }
}

export default { title: '从启动到第一帧（对照：同一浏览器打开空白页）', measure } satisfies Measurement
