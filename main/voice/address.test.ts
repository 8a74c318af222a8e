/*
 * Stubs the environment variable and redefines app.isPackaged to check that both address builders
 * follow the override in development and fall back to the build's secure address once packaged.
 */
import { app } from 'electron'
import { afterEach, expect, test, vi } from 'vitest'
import { speechSocketUrl, speechUrl } from './address'

afterEach(() => {
  vi.unstubAllEnvs()
  vi.restoreAllMocks()
})

test('only development runs send the pupil’s key to another address', () => {
  vi.stubEnv('SPEECH_SERVICE', 'http://127.0.0.1:9')
  expect([speechUrl('/a'), speechSocketUrl('/a')]).toEqual(['http://127.0.0.1:9/a', 'ws://127.0.0.1:9/a'])
  Object.defineProperty(app, 'isPackaged', { value: true, configurable: true })
  expect(speechUrl('/a')).toMatch(/^https:\/\/(?!127)/)
  expect(speechSocketUrl('/a')).toMatch(/^wss:\/\/(?!127)/)
})
