// Builds the application: main process and bridge scripts into build/<target>, the page into dist.
// Targets: 'electron' leaves the module electron to Electron, 'host' puts our own stand-in behind the name.
import { createHash } from 'node:crypto'
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { parseEnv } from 'node:util'
import { ensurePackages } from './setup/packages.mjs'
import { withLock } from './setup/lock.mjs'
import { BUILD, LOCKS, ROOT, isCommand, stop } from './setup/root.mjs'

/** @typedef {'electron' | 'host'} Target */

/** Native packages stay files of their own; everything else is bundled. */
export const NATIVE = ['sharp', 'sherpa-onnx-node']

const BRIDGES = ['main', 'camera', 'history']

/** What the page is built with; the main process has to know whether it can draw. */
function drawing() {
  const file = join(ROOT, '.env')
  const known = { ...(existsSync(file) ? parseEnv(readFileSync(file, 'utf8')) : {}), ...process.env }
  return ['VITE_GEOGEBRA_SCRIPT_URL', 'VITE_GEOGEBRA_SCRIPT_DIGEST'].map((name) => [name, known[name] ?? ''])
}

/**
 * Modules that other built files share instead of holding a copy each.
 * @param {Record<string, string>} files by the name under which they are imported
 * @returns {import('esbuild').Plugin}
 */
const filesOfTheirOwn = (files) => ({
  name: 'files-of-their-own',
  setup(build) {
    build.onResolve({ filter: /^(electron|\.\/start)$/ }, ({ path, kind }) =>
      kind !== 'entry-point' && files[path] ? { path: files[path], external: true } : undefined,
    )
  },
})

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
      entryPoints: {
        // The first file is small, so that the window is on its way before the rest is read.
        main: 'main/app/main.ts',
        start: 'main/app/start.ts',
        // The wake-word engine runs in a process of its own.
        kws: 'main/voice/wakeWordChild.ts',
        ...(electron ? {} : { host: 'host/index.ts' }),
      },
      define: Object.fromEntries(
        drawing().map(([name, value]) => [`process.env.${name}`, JSON.stringify(value)]),
      ),
      platform: 'node',
      target: 'node20',
      format: 'cjs',
      external: ['electron', ...NATIVE],
      // A plain `require` is there sooner.
      supported: { 'dynamic-import': false },
      plugins: [
        filesOfTheirOwn(
          electron ? { './start': './start.cjs' } : { './start': './start.cjs', electron: './host.cjs' },
        ),
      ],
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
  // A test runner that builds the page sets this to `test`, and the page would get the slow React for developers.
  const before = process.env.NODE_ENV
  process.env.NODE_ENV = 'production'
  try {
    await vite.build({ root: ROOT, logLevel: 'warn', build: { outDir, emptyOutDir: true } })
  } finally {
    if (before === undefined) delete process.env.NODE_ENV
    else process.env.NODE_ENV = before
  }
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
  const hash = createHash('sha1').update(JSON.stringify(drawing()))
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
 * never meets half a build. Files of the build before stay, since an open window may still load them.
 * @param {string} from @param {string} to @param {string[]} before
 * @returns the files of the new build, seen from `to`
 */
export function publish(from, to, before) {
  const files = filesOf(from).map((file) => relative(from, file))
  files.sort((a, b) => Number(a.endsWith('.html')) - Number(b.endsWith('.html')))
  for (const file of files) {
    mkdirSync(dirname(join(to, file)), { recursive: true })
    renameSync(join(from, file), join(to, file))
  }
  const keep = new Set([...files, ...before])
  for (const file of filesOf(to)) if (!keep.has(relative(to, file))) rmSync(file)
  return files
}

/** @param {string} file @returns {{ inputs: string, files: string[] }} */
function readStamp(file) {
  try {
    return JSON.parse(readFileSync(file, 'utf8'))
  } catch {
    return { inputs: '', files: [] }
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
    const last = readStamp(stamp)
    const now = fingerprint([...inputs, 'package-lock.json', 'scripts/build.mjs'])
    if (last.inputs === now && last.files.every((file) => existsSync(join(to, file)))) return
    const fresh = join(BUILD, `.new-${name}`)
    rmSync(fresh, { recursive: true, force: true })
    try {
      await make(fresh)
      writeFileSync(stamp, JSON.stringify({ inputs: now, files: publish(fresh, to, last.files) }))
    } finally {
      rmSync(fresh, { recursive: true, force: true })
    }
  })
}

/** @param {unknown} error */
export const buildFailed = (error) => `构建失败：${error instanceof Error ? error.message : error}`

/**
 * Brings the application up to date. Safe to call from several processes at once.
 * @param {Target} target
 * @param {boolean} [withPage] not needed where a development server gives the page
 */
export async function build(target = 'host', withPage = true) {
  await Promise.all([
    ensure(
      target,
      join(BUILD, target),
      ['main', 'common', 'host', 'resources', 'tsconfig.base.json'],
      async (outdir) => {
        await buildMain(target, outdir)
        // Shown while a development page server wakes; the package has none. It is moved there whole, since an
        // application that reads half of it never gets any further.
        copyFileSync(join(ROOT, 'main/windows/loading.html'), join(outdir, 'loading.html'))
        renameSync(join(outdir, 'loading.html'), join(BUILD, 'loading.html'))
      },
    ),
    withPage &&
      ensure(
        'page',
        join(ROOT, 'dist'),
        ['index.html', 'src', 'common', 'public', 'resources', 'scripts/setup', 'vite.config.ts'],
        buildPage,
      ),
  ])
}

if (isCommand(import.meta.url)) {
  await ensurePackages()
  await build(process.argv[2] === 'electron' ? 'electron' : 'host').catch((error) => stop(buildFailed(error)))
}
