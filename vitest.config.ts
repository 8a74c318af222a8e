import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const electron = fileURLToPath(new URL('./host/index.ts', import.meta.url))

/** Types, lint and tests run side by side, so a time limit only catches what hangs. */
const SLOW_MACHINE = 30_000

export default defineConfig({
  test: {
    projects: [
      {
        resolve: { alias: { electron } },
        test: {
          name: 'unit',
          include: ['{common,main,host,scripts}/**/*.test.ts', 'test/{samples,services}/**/*.test.ts'],
          environment: 'node',
          testTimeout: SLOW_MACHINE,
        },
      },
      {
        test: {
          name: 'page',
          include: ['src/**/*.test.{ts,tsx}'],
          setupFiles: ['test/pageSetup.ts'],
          environment: 'jsdom',
          css: false,
          testTimeout: SLOW_MACHINE,
        },
      },
      {
        // These start the real application and look at its windows.
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          maxWorkers: 3,
        },
      },
    ],
  },
})
