/*
 * Checks that a request outlives a sleep of the computer, which a child process imitates by
 * blocking its event loop. The child asks a server that never answers, stays frozen past its time
 * limit, wakes to a dead connection and later finds an answering server on the same port. Its
 * stdout carries the result.
 */
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import fs from 'node:fs'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import os from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { expect, onTestFinished, test } from 'vitest'
import { writeChildScript } from '../../test/childScript'

async function listen(port: number, answer: RequestListener) {
  const server = createServer(answer).listen(port, '127.0.0.1')
  await once(server, 'listening')
  onTestFinished(() => void server.close().closeAllConnections())
  return server
}

test('a check that the computer slept through longer than its limit goes on once the network is back', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'sleep-'))
  onTestFinished(() => fs.rmSync(dir, { recursive: true }))
  const script = path.join(dir, 'child.mjs')
  await writeChildScript(path.join(import.meta.dirname, 'sleep.child.ts'), script)
  const silent = await listen(0, () => {})
  const { port } = silent.address() as AddressInfo
  const child = spawn(process.execPath, [script, `http://127.0.0.1:${port}`], {
    stdio: ['pipe', 'pipe', 'inherit', 'ipc'],
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  const closed = once(child, 'close')
  let told = ''
  child.stdout!.on('data', (text) => (told += String(text)))
  // The freeze has to hit a request that is already under way.
  await once(silent, 'request')

  child.send('sleep')
  // The child's limit is 8000 ms, so it is overdue by the time the child wakes.
  await wait(9000)
  silent.close()
  silent.closeAllConnections()
  child.stdin!.end()
  // Longer than all tries of a request that fails at once.
  await wait(4000)
  const reply = JSON.stringify({ choices: [{ message: { content: '全对' } }] })
  // The child got its address at the start, so the port must stay the same.
  await listen(port, (_, response) => response.end(reply))
  await closed
  expect(told).toBe('全对')
})
