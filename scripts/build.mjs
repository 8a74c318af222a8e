// Builds the application: main process and bridge scripts into build/<target>, the page into dist.
// Targets: 'electron' leaves the module electron to Electron, 'host' puts our own stand-in behind the name.
import { createHash } from 'node:crypto'
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { ensurePackages } from './setup/packages.mjs'
import { withLock } from './setup/lock.mjs'
import { BUILD, LOCKS, ROOT } from './setup/root.mjs'

/** @typedef {'electron' | 'host'} Target */

/** Native packages stay files of their own; everything else is bundled. */
export const NATIVE = ['sharp', 'sherpa-onnx-node']

const BRIDGES = ['main', 'camera', 'history']
const DAY = 24 * 60 * 60 * 1000

/** @param {Target} target @param {string} outdir */
export async function buildMain(target, outdir) {
  const esbuild = await import('esbuild')
  const electron = target === 'electron'
  /** @type {import('esbuild').BuildOptions} */
  const common = {
    bundle: true,
    absWorkingDir: ROOT,
    outdir,
    outExtension: { '.js': '.cjs' },
    sourcemap: 'linked',
    logLevel: 'silent',
  }
  await Promise.all([
    esbuild.build({
      ...common,
      entryPoints: { main: 'main/app/main.ts' },
      platform: 'node',
      target: 'node20',
      format: 'cjs',
      external: electron ? ['electron', ...NATIVE] : NATIVE,
      alias: electron ? {} : { electron: join(ROOT, 'host/index.ts') },
    }),
    esbuild.build({
      ...common,
      entryPoints: Object.fromEntries(BRIDGES.map((name) => [`bridge-${name}`, `main/bridge/${name}.ts`])),
      platform: 'browser',
      target: 'chrome140',
      format: electron ? 'cjs' : 'iife',
      external: electron ? ['electron'] : [],
      alias: electron ? {} : { electron: join(ROOT, 'host/preload.ts') },
    }),
  ])
}

/** @param {string} outDir */
export async function buildPage(outDir) {
  const vite = await import('vite')
  await vite.build({ root: ROOT, logLevel: 'warn', build: { outDir, emptyOutDir: true } })
}

/** @param {string} dir @returns {string[]} */
function filesOf(dir) {
  return readdirSync(dir, { withFileTypes: true }).flatMap((entry) => {
    const path = join(dir, entry.name)
    return entry.isDirectory() ? filesOf(path) : entry.isFile() ? [path] : []
  })
}

/** @param {string[]} inputs files and folders, seen from the application folder */
function fingerprint(inputs) {
  const hash = createHash('sha1')
  for (const input of inputs) {
    const path = join(ROOT, input)
    const stat = statSync(path, { throwIfNoEntry: false })
    for (const file of stat?.isDirectory() ? filesOf(path) : stat ? [path] : []) {
      const { size, mtimeMs } = statSync(file)
      hash.update(`${file} ${size} ${mtimeMs}\n`)
    }
  }
  return hash.digest('hex')
}

/**
 * Moves a finished build into place file by file, the entry pages last, so that a running application
 * never meets half a build. Files that the new build lacks may still be loaded by an open window: they
 * go after a day.
 * @param {string} from @param {string} to
 */
export function publish(from, to) {
  const relative = filesOf(from).map((file) => file.slice(from.length + 1))
  relative.sort((a, b) => Number(a.endsWith('.html')) - Number(b.endsWith('.html')))
  for (const file of relative) {
    mkdirSync(dirname(join(to, file)), { recursive: true })
    renameSync(join(from, file), join(to, file))
  }
  const fresh = new Set(relative.map((file) => join(to, file)))
  for (const file of filesOf(to)) {
    if (!fresh.has(file) && Date.now() - statSync(file).mtimeMs > DAY) rmSync(file)
  }
}

/**
 * Runs one build unless its result is newer than everything that it is made of.
 * @param {string} name @param {string} to @param {string[]} inputs
 * @param {(outdir: string) => Promise<void>} make
 */
function ensure(name, to, inputs, make) {
  return withLock(LOCKS, `build-${name}`, async () => {
    const stamp = join(BUILD, `.${name}-stamp`)
    const now = fingerprint([...inputs, 'package-lock.json', 'scripts/build.mjs'])
    if (existsSync(to) && existsSync(stamp) && readFileSync(stamp, 'utf8') === now) return
    const fresh = join(BUILD, `.new-${name}`)
    rmSync(fresh, { recursive: true, force: true })
    try {
      await make(fresh)
      publish(fresh, to)
      writeFileSync(stamp, now)
    } finally {
      rmSync(fresh, { recursive: true, force: true })
    }
  })
}

/** Brings the application up to date. Safe to call from several processes at once. @param {Target} target */
export async function build(target = 'host') {
  await Promise.all([
    ensure(target, join(BUILD, target), ['main', 'common', 'host', 'tsconfig.base.json'], (outdir) =>
      buildMain(target, outdir),
    ),
    ensure(
      'page',
      join(ROOT, 'dist'),
      ['index.html', 'src', 'common', 'public', 'vite.config.ts'],
      buildPage,
    ),
  ])
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  await ensurePackages()
  await build(process.argv[2] === 'electron' ? 'electron' : 'host')
}
