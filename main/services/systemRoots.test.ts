import { expect, test } from 'vitest'
import { trustSystemRoots } from './systemRoots'

const BUNDLED = ['bundled', 'extra']
const trusted = (system: () => string[]) => {
  let all = BUNDLED
  trustSystemRoots({
    getCACertificates: (kind) => (kind === 'system' ? system() : all),
    setDefaultCACertificates: (certificates) => void (all = [...certificates]),
  })
  return all
}

// The root called extra is in both lists and must come out once.
test('the roots of the system count beside those that Node has', () =>
  expect(trusted(() => ['extra', 'scanner'])).toEqual([...BUNDLED, 'scanner']))

test('a store that cannot be read changes nothing', () => {
  const fail = () => {
    throw new Error('no access')
  }
  expect(trusted(fail)).toEqual(BUNDLED)
})

test('an older Node goes on without them', () => expect(() => trustSystemRoots({})).not.toThrow())
