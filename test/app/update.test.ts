/*
 * Starts a release feed, launches the application with its address, and lets the page check,
 * download and list the install records, in that order.
 */
import { expect, test } from 'vitest'
import { startReleaseFeed } from '../services/feed'
import { launch } from './harness'

test('the page learns of a new version and follows its download to the end', async () => {
  const feed = await startReleaseFeed()
  try {
    const app = await launch({ env: { RELEASE_FEED: feed.feedUrl } })
    const page = await app.page()
    // All steps run in one call inside the page, since the progress callback collects into an
    // array there; plain values come back.
    const seen = await page.evaluate(async () => {
      const api = window.veskoAPI!
      const percents: number[] = []
      const found = await api.checkForUpdate!()
      const done = await api.updateDownload!(({ percent }) => void percents.push(percent))
      const installed = (await api.loadInstallRecords!()).map(({ action }) => action)
      return { found: found.latestVersion, done, last: percents.at(-1), installed }
    })
    expect(seen).toEqual({
      found: '99.1.0',
      done: { ok: true, version: '99.1.0' },
      last: 100,
      installed: ['install'],
    })
  } finally {
    // Runs after a failed expectation too, so the feed doesn't outlive the test.
    await feed.close()
  }
})
