// npm run try: the application with stand-in services and a pupil's week in a data folder of its own.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensurePackages } from './setup/packages.mjs'
import { isCommand, say } from './setup/root.mjs'
import { start } from './start.mjs'

/** @param {NodeJS.ProcessEnv} [env] beside what leads to the services */
export async function tryOut(env = {}) {
  await ensurePackages()
  const { load } = await import('./setup/load.mjs')
  /** @type {typeof import('../test/services/all')} */
  const { startServices } = await load('test/services/all.ts')
  /** @type {typeof import('../test/week')} */
  const { writeWeek } = await load('test/week/index.ts')
  // Replies arrive at a reading pace, as from a real model.
  const services = await startServices(20)

  const data = mkdtempSync(join(tmpdir(), 'pelomi-try-'))
  process.on('exit', () => rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 }))
  await writeWeek(data, { running: true, link: services.parents.firstLink })
  writeFileSync(join(data, 'settings.json'), JSON.stringify(services.settings, null, 2))

  say('试用：里面是一位初二学生的一周。服务都是模拟的，关闭后不留下任何数据。')
  return start([`--user-data-dir=${data}`], { ...services.env, ...env })
}

if (isCommand(import.meta.url)) process.exit(await tryOut())
