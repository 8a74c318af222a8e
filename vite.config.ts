import { resolve } from 'node:path'
import { defineConfig, type Plugin } from 'vite'
import { build } from 'esbuild'
import react from '@vitejs/plugin-react'
import { hostPictures } from './scripts/setup/hostPictures.mjs'

/**
 * `import SCRIPT from './height?frame'` gives a module with all that it imports as one script element. Documents take
 * it along into frames and files, which can load nothing.
 */
export const frameScripts: Plugin = {
  name: 'frame-scripts',
  async load(id) {
    const [file, query] = id.split('?')
    if (query !== 'frame') return null
    const { outputFiles, metafile } = await build({
      entryPoints: [file!],
      bundle: true,
      write: false,
      metafile: true,
      minify: true,
      format: 'iife',
      charset: 'utf8',
      target: 'chrome140',
      logLevel: 'silent',
    })
    for (const input of Object.keys(metafile.inputs)) this.addWatchFile(resolve(input))
    return `export default ${JSON.stringify(`<script>${outputFiles[0]!.text.trim()}</script>`)}`
  },
}

export default defineConfig({
  // Relative, because the packaged page is loaded from disk.
  base: './',
  plugins: [frameScripts, react(), { ...hostPictures, apply: 'serve' }],
  // All packages are prepared at the start: one found later, behind a lazily loaded room, would reload the page.
  optimizeDeps: { entries: ['*.html', 'src/**/*.{ts,tsx}', '!**/*.test.*'] },
  build: { outDir: 'dist', target: 'chrome140', chunkSizeWarningLimit: 1800 },
})
