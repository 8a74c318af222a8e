// The page as its code stands right now, beside the build that the application has of its own.
import { existsSync, mkdirSync, rmSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { hostPictures } from './hostPictures.mjs'
import { BUILD, ROOT } from './root.mjs'

/**
 * Rooms and dialogs load when they are opened. One that isn't written yet fails then, and not the whole window.
 * @type {import('vite').Plugin}
 */
const unwritten = {
  name: 'unwritten',
  async resolveId(id, importer, options) {
    if (!importer || !id.startsWith('.') || !importer.includes('/src/')) return null
    if (await this.resolve(id, importer, { ...options, skipSelf: true })) return null
    const file = resolve(dirname(importer), id)
    return existsSync(file) ? null : `\0unwritten:${file}`
  },
  load(id) {
    if (!id.startsWith('\0unwritten:')) return null
    return `throw new Error(${JSON.stringify(`还没有 ${id.slice(11)}`)})`
  },
}

/** A folder for this process alone, since several may work at once. @param {string} name */
function ownFolder(name) {
  const folder = join(BUILD, `.${name}-${process.pid}`)
  mkdirSync(folder, { recursive: true })
  process.on('exit', () => rmSync(folder, { recursive: true, force: true }))
  return folder
}

const common = { root: ROOT, logLevel: /** @type {const} */ ('silent'), plugins: [unwritten] }

/** Follows every change of the code. Answers the address, on a free port of the loopback interface. */
export async function servePage() {
  const { createServer } = await import('vite')
  const server = await createServer({
    ...common,
    logLevel: 'error',
    cacheDir: ownFolder('page-cache'),
    server: { host: '127.0.0.1' },
  })
  await server.listen()
  return server.resolvedUrls?.local[0] ?? ''
}

/** Opens faster, but stays as it is. Code that can't be built yet is served piece by piece. */
export async function serveBuiltPage() {
  const { build, preview } = await import('vite')
  const outDir = ownFolder('page')
  try {
    await build({
      ...common,
      plugins: [...common.plugins, hostPictures],
      build: { outDir, emptyOutDir: true, minify: false, reportCompressedSize: false },
    })
  } catch {
    return servePage()
  }
  const server = await preview({ ...common, build: { outDir }, preview: { host: '127.0.0.1' } })
  return server.resolvedUrls?.local[0] ?? ''
}
