/*
 * Kills a receiving process again and again while it fetches files from a test service, and checks
 * that each file is listed once and with its full content. The receiver is bundled into a script
 * and run as a child on a data folder, which the test reads through listInbox after each kill. The
 * link must lie in that folder before the first child starts.
 */
import { spawn } from 'node:child_process'
import fs from 'node:fs'
import os from 'node:os'
import path from 'node:path'
import { build } from 'esbuild'
import { expect, onTestFinished, test } from 'vitest'
import { startParentService } from '../../test/services/parents'
import { setDataRoot } from '../base/dataRoot'
import { listInbox } from './inbox'

/**
 * Runs as a process of its own, since SIGKILL gives it no chance to finish or tidy up.
 */
const receiver = `
import { app } from 'electron'
import { setDataRoot } from './main/base/dataRoot'
import { startParentLink } from './main/parent/poller'
app.setPath('userData', process.argv[2])
setDataRoot(process.argv[2])
startParentLink()
// Ends with the test, should that be interrupted.
process.stdin.resume().on('end', () => process.exit())`

test('a computer that dies again and again while files arrive has each of them in the end, once and whole', async () => {
  const dir = fs.mkdtempSync(path.join(os.tmpdir(), 'inbox-crash-'))
  const phones = await startParentService()
  onTestFinished(async () => {
    await phones.close()
    fs.rmSync(dir, { recursive: true, force: true })
  })
  const root = path.join(import.meta.dirname, '../..')
  const script = path.join(dir, 'receiver.cjs')
  const alias = { electron: path.join(root, 'host/index.ts') }
  const stdin = { contents: receiver, resolveDir: root, loader: 'ts' } as const
  // Nothing here decodes a picture.
  await build({ stdin, alias, bundle: true, platform: 'node', external: ['sharp'], outfile: script })
  const data = path.join(dir, 'data')
  fs.mkdirSync(data)
  fs.writeFileSync(path.join(data, 'parent-link.json'), JSON.stringify(phones.firstLink))
  setDataRoot(data)

  // The text with the id fills all 200,000 bytes, so a file that was cut short or mixed up with
  // another differs. The check at the end builds the body from the id again, so the service has to
  // count from 101.
  const bodyOf = (id: number) => Buffer.alloc(200_000, `第 ${id} 份`)
  const ids = Array.from({ length: 24 }, (_, i) =>
    phones.send({ fileName: '作业.pdf', body: bodyOf(101 + i) }),
  )
  const missing = () => phones.waiting().length > 0
  for (let run = 0; missing(); run++) {
    // With three more receipts in each run, 24 files take about eight runs. The limit ends a test
    // that no longer gets on.
    expect(run).toBeLessThan(20)
    const enough = phones.receipts.length + 3
    const child = spawn(process.execPath, [script, data], {
      stdio: ['pipe', 'ignore', 'inherit'],
      env: { ...process.env, PARENT_API_BASE: phones.apiBase },
    })
    const ended = new Promise((resolve) => child.once('exit', resolve))
    while (phones.receipts.length < enough && missing()) {
      // A child that ended by itself would send no more receipts, and this loop would wait for
      // them until the time limit.
      expect(child.exitCode).toBeNull()
      await new Promise((resolve) => setTimeout(resolve, 1))
    }
    // Waits 0 to 5 ms in turn, so that the kill hits different steps of the work.
    await new Promise((resolve) => setTimeout(resolve, run % 6))
    child.kill('SIGKILL')
    await ended
    // Whatever the service will not offer again is in the list.
    const listed = listInbox().map(({ id }) => id)
    // The list may hold more than the receipts: a file can be stored just before the kill, with
    // its receipt still unsent.
    expect(listed).toEqual(expect.arrayContaining(phones.receipts.map(({ id }) => id)))
  }
  const inbox = listInbox()
  // Comparing the whole list also finds duplicates and a wrong order.
  expect(inbox.map(({ id }) => id)).toEqual(ids)
  for (const { id, path: file } of inbox) expect(fs.readFileSync(file).equals(bodyOf(id))).toBe(true)
}, 120_000)
