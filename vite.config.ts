import { defineConfig } from 'vite'
import react from '@vitejs/plugin-react'

export default defineConfig({
  // Relative, because the packaged page is loaded from disk.
  base: './',
  plugins: [react()],
  build: { outDir: 'dist', target: 'chrome140', chunkSizeWarningLimit: 1200 },
})
