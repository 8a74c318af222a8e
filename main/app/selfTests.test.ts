/*
 * Checks which command-line arguments switch on a development self-test.
 */
import { expect, test } from 'vitest'
import { selfTests } from './selfTests'

test('self-tests are asked for on the command line of development runs', () => {
  const ask = (packaged: boolean, ...args: string[]) => selfTests(['electron', '.', ...args], packaged)
  expect(ask(false, '--kws-selftest="/录音/你好.wav"')).toMatchObject({
    recording: '/录音/你好.wav',
    any: true,
  })
  expect(ask(false, '--store-selftest')).toMatchObject({ recording: undefined, store: true, any: true })
  // The store flag counts only as a whole argument, whereas the recording flag is recognised by
  // its beginning.
  expect(ask(false, '--store-selftest=1').any).toBe(false)
  expect(ask(true, '--store-selftest', '--kws-selftest=a.wav').any).toBe(false)
})
