import { defineConfig } from 'vite'
import react from '@vitejs/plugin-react'
import { frameScripts } from './scripts/setup/frameScripts.mjs'
import { hostPictures } from './scripts/setup/hostPictures.mjs'

export default defineConfig({
  // Relative, because the packaged page is loaded from disk.
  base: './',
  plugins: [frameScripts, react(), { ...hostPictures, apply: 'serve' }],
  // All packages are prepared at the start: one found later, behind a lazily loaded room, would reload the page.
  optimizeDeps: { entries: ['*.html', 'src/**/*.{ts,tsx}', '!**/*.test.*'] },
  build: { outDir: 'dist', target: 'chrome140', chunkSizeWarningLimit: 1800 },
})
