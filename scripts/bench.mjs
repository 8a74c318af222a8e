// npm run bench [name]: runs the measurements of scripts/bench, one file after the other.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { build, buildFailed } from './build.mjs'
import { ensurePackages } from './setup/packages.mjs'
import { ROOT, say, stop } from './setup/root.mjs'
import { ensureSystem } from './setup/system.mjs'

/** Far more than any of them takes. */
const LONGEST_MINUTES = 15

const wanted = process.argv[2] ?? ''
const dir = join(ROOT, 'scripts/bench')
const files = readdirSync(dir).filter((file) => file.endsWith('.bench.ts') && file.includes(wanted))
if (!files.length) stop(`没有叫「${wanted}」的测量。`)

await ensurePackages()
await ensureSystem()
await build('host').catch((error) => stop(buildFailed(error)))

const { load } = await import('./setup/load.mjs')
/** @param {string} file */
const loadBench = (file) => load(`scripts/bench/${file}`)
/** @type {typeof import('./bench/frame')} */
const { inTime, table } = await loadBench('frame.ts')
/** @type {typeof import('../test/app/afterwards')} */
const { finish } = await load('test/app/afterwards.ts')
let isWhole = true
for (const file of files) {
  /** @type {import('./bench/frame').Measurement} */
  const { title, measure } = (await loadBench(file)).default
  say(`\n${title}`)
  try {
    say(table(await inTime('这一项的结果', measure(), LONGEST_MINUTES)))
  } catch (error) {
    isWhole = false
    say(`没有量完。${error instanceof Error ? error.stack : String(error)}`)
  } finally {
    await finish()
  }
}
process.exit(isWhole ? 0 : 1)
