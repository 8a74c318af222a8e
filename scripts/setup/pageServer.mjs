// The page as its code stands right now, without a build.
import { existsSync, rmSync } from 'node:fs'
import { dirname, join, resolve } from 'node:path'
import { ROOT } from './root.mjs'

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

/** Serves on a free port of the loopback interface; answers the address. */
export async function servePage() {
  const { createServer } = await import('vite')
  // Several servers may prepare the packages at once.
  const cacheDir = join(ROOT, `node_modules/.vite/page-${process.pid}`)
  process.on('exit', () => rmSync(cacheDir, { recursive: true, force: true }))
  const server = await createServer({
    root: ROOT,
    logLevel: 'error',
    plugins: [unwritten],
    cacheDir,
    server: { host: '127.0.0.1' },
  })
  await server.listen()
  return server.resolvedUrls?.local[0] ?? ''
}
