/*
 * Checks that a new name moves the data folder only until that folder is first asked for, and that
 * an absolute path set later replaces it.
 */
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'

test('name and data folder follow package.json until they are set', async () => {
  vi.stubEnv('XDG_CONFIG_HOME', '/config')
  // Name and paths live in module variables; a fresh import starts with none settled.
  vi.resetModules()
  const { app } = await import('./index')
  expect(app.getName()).toBe('tarvo')
  app.setName('Other')
  if (process.platform === 'linux') expect(app.getPath('userData')).toBe(join('/config', 'Other'))
  const settled = app.getPath('userData')
  app.setName('Third')
  expect(app.getPath('userData')).toBe(settled)
  app.setPath('userData', '/data/x')
  expect(app.getPath('userData')).toBe('/data/x')
  expect(() => app.setPath('userData', 'relative')).toThrow()
})
