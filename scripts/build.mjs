// Builds the application into build/<target> (main process and bridge scripts) and dist (the page).
// Targets: 'electron' leaves the module electron to Electron, 'host' puts our own stand-in behind the name.
import { fileURLToPath } from 'node:url'
import { resolve } from 'node:path'
import * as esbuild from 'esbuild'

const root = fileURLToPath(new URL('..', import.meta.url))

/** Native packages stay files of their own; everything else is bundled. */
const NATIVE = ['sharp', 'sherpa-onnx-node']

const BRIDGES = ['main', 'camera', 'history']

export async function buildMain(target) {
  const electron = target === 'electron'
  const outdir = resolve(root, 'build', target)
  const common = { bundle: true, absWorkingDir: root, sourcemap: 'linked', logLevel: 'warning' }
  await Promise.all([
    esbuild.build({
      ...common,
      entryPoints: { main: 'main/app/main.ts' },
      outdir,
      outExtension: { '.js': '.cjs' },
      platform: 'node',
      target: 'node20',
      format: 'cjs',
      external: electron ? ['electron', ...NATIVE] : NATIVE,
      alias: electron ? {} : { electron: resolve(root, 'host/index.ts') },
    }),
    esbuild.build({
      ...common,
      entryPoints: Object.fromEntries(BRIDGES.map((name) => [`bridge-${name}`, `main/bridge/${name}.ts`])),
      outdir,
      outExtension: { '.js': '.cjs' },
      platform: 'browser',
      target: 'chrome140',
      format: electron ? 'cjs' : 'iife',
      external: electron ? ['electron'] : [],
      alias: electron ? {} : { electron: resolve(root, 'host/preload.ts') },
    }),
  ])
}

export async function buildPage() {
  const vite = await import('vite')
  await vite.build({ root, logLevel: 'warn' })
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const target = process.argv[2] ?? 'host'
  await Promise.all([buildMain(target), buildPage()])
}
