// Loads TypeScript of this project into a script or a test, as one module of its own.
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { pathToFileURL } from 'node:url'
import { BUILD, ROOT } from './root.mjs'

/** What the main process finds in its bundle, and a module hasn't. */
const BANNER = `import { createRequire as makeRequire } from 'node:module'
const require = makeRequire(import.meta.url), __dirname = import.meta.dirname;`

let count = 0

/**
 * @param {string} file seen from the application folder
 * @param {Record<string, string>} [alias] files that stand behind module names
 */
export async function load(file, alias = {}) {
  const esbuild = await import('esbuild')
  const outfile = join(BUILD, '.loaded', `${process.pid}-${count++}-${Date.now()}.mjs`)
  const paths = Object.entries(alias).map(([name, path]) => [name, join(ROOT, path)])
  await esbuild.build({
    entryPoints: [join(ROOT, file)],
    outfile,
    absWorkingDir: ROOT,
    alias: Object.fromEntries(paths),
    banner: { js: BANNER },
    bundle: true,
    format: 'esm',
    logLevel: 'silent',
    packages: 'external',
    // The scripts are modules already, and know the application folder by their own place.
    external: [join(ROOT, 'scripts/*.mjs')],
    platform: 'node',
    sourcemap: 'inline',
    target: 'node20',
  })
  try {
    return /** @type {any} */ (await import(/* @vite-ignore */ pathToFileURL(outfile).href))
  } finally {
    rmSync(outfile, { force: true })
  }
}
