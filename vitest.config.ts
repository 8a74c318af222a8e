import { fileURLToPath } from 'node:url'
import { defineConfig } from 'vitest/config'

const electron = fileURLToPath(new URL('./host/index.ts', import.meta.url))

export default defineConfig({
  test: {
    projects: [
      {
        resolve: { alias: { electron } },
        test: {
          name: 'unit',
          include: ['{common,main,host,scripts}/**/*.test.ts', 'test/services/**/*.test.ts'],
          environment: 'node',
        },
      },
      {
        test: { name: 'page', include: ['src/**/*.test.{ts,tsx}'], environment: 'jsdom', css: false },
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
