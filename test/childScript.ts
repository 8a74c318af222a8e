import { build } from 'esbuild'
import path from 'node:path'

/** Makes a script of a file of the main process, for a test that runs it in a process of its own to stop or kill it. */
export const writeChildScript = (source: string, script: string) =>
  build({
    entryPoints: [source],
    outfile: script,
    bundle: true,
    platform: 'node',
    format: 'esm',
    alias: { electron: path.join(import.meta.dirname, '../host/index.ts') },
  })
