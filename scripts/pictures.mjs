// npm run pictures [word]: pictures of the screens that test/pictures lists, in build/pictures.
import { readdirSync } from 'node:fs'
import { join } from 'node:path'
import { ensurePackages } from './setup/packages.mjs'
import { serveBuiltPage } from './setup/pageServer.mjs'
import { ROOT, stop } from './setup/root.mjs'
import { ensureSystem } from './setup/system.mjs'

const wanted = process.argv[2] ?? ''
await ensurePackages()
await ensureSystem()

const { load } = await import('./setup/load.mjs')
const names = readdirSync(join(ROOT, 'test/pictures')).map((file) => file.replace(/\.ts$/, ''))
const files = []
for (const file of names.filter((name) => name !== 'index')) {
  /** @type {import('../test/pictures').Picture[]} */
  const pictures = (await load(`test/pictures/${file}.ts`)).default
  const chosen = pictures.filter(({ name }) => `${file}-${name}`.includes(wanted))
  if (chosen.length) files.push({ file, pictures: chosen })
}
if (!files.length) stop(`没有叫「${wanted}」的画面。`)

/** @type {typeof import('../test/pictures')} */
const { takePictures } = await load('test/pictures/index.ts')
/** @type {typeof import('../test/app/afterwards')} */
const { finish } = await load('test/app/afterwards.ts')
// Half-written code of another screen, which would stop a build, doesn't matter here.
process.env.DEV_SERVER_URL ??= await serveBuiltPage()
let failed = 1
try {
  failed = await takePictures(files)
} finally {
  await finish()
}
process.exit(failed ? 1 : 0)
