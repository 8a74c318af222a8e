import { availableParallelism } from 'node:os'
import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'
import { frameScripts } from './scripts/setup/frameScripts.mjs'

const electron = fileURLToPath(new URL('./host/index.ts', import.meta.url))

// Where the pupils live: in UTC everything before eight in the morning would count as the day before without a test noticing.
process.env.TZ = 'Asia/Shanghai'

/** Types, lint and tests run side by side, so a time limit only catches what hangs. */
const SLOW_MACHINE = 30_000

const PACKAGE = 'scripts/package.test.ts'

export default defineConfig({
  test: {
    // A single worker would let the page tests share one world.
    maxWorkers: Math.max(2, availableParallelism() - 1),
    teardownTimeout: SLOW_MACHINE,
    projects: [
      {
        resolve: { alias: { electron } },
        test: {
          name: 'unit',
          include: ['{common,main,host,scripts}/**/*.test.ts', 'test/{samples,services}/**/*.test.ts'],
          exclude: [PACKAGE],
          setupFiles: ['test/patience.ts'],
          environment: 'node',
          testTimeout: SLOW_MACHINE,
          hookTimeout: SLOW_MACHINE,
        },
      },
      {
        // Packs the installer, which takes longer than all other unit tests together.
        test: { name: 'package', include: [PACKAGE], environment: 'node', testTimeout: SLOW_MACHINE },
      },
      {
        plugins: [frameScripts],
        test: {
          name: 'page',
          include: ['src/**/*.test.{ts,tsx}'],
          setupFiles: ['test/pageSetup.ts'],
          environment: 'jsdom',
          // Every file gets a world of its own in a thread that lasts: making a new one took longer than the tests.
          pool: 'vmThreads',
          css: false,
          testTimeout: SLOW_MACHINE,
        },
      },
      {
        // These start the real application and look at its windows.
        test: {
          name: 'app',
          include: ['test/app/**/*.test.ts'],
          setupFiles: ['test/appSetup.ts'],
          // What they test lives in processes of its own; loading the tools anew for each file took a second or two.
          isolate: false,
          environment: 'node',
          testTimeout: 4 * SLOW_MACHINE,
          hookTimeout: 4 * SLOW_MACHINE,
          expect: { poll: { timeout: 2 * SLOW_MACHINE } },
          // Each keeps a browser and an application busy, and waits for them in between.
          maxWorkers: Math.max(2, Math.round(availableParallelism() * 0.6)),
          // After the others: vitest runs no two numbers of workers at once.
          sequence: { groupOrder: 1 },
        },
      },
    ],
  },
})
