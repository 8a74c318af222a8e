/*
 * Mounts a screen whose loading fails and checks that both the error text and the update offer
 * appear.
 */
import { screen } from '@testing-library/react'
import { afterEach, test, vi } from 'vitest'
import { fakeBridge } from './bridge'
import { mount } from './mount'

afterEach(() => fakeBridge(null))

test('a main screen that is broken still offers the update that may mend it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  fakeBridge({
    checkForUpdate: async () =>
      ({ hasUpdate: true, currentVersion: '1.0.0', latestVersion: '1.0.1' }) as never,
  })
  document.body.innerHTML = '<div id="root"></div>'
  // The rejection is turned into a screen inside mount, so this await doesn't throw.
  await mount(Promise.reject(new Error('坏了')))
  await screen.findByText('这个页面出错了')
  await screen.findByText('立即更新')
})
