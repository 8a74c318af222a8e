/*
 * Starts the app against a server that at first drops its connections, and checks that the loading
 * page names the address and later gives way by itself.
 */
import { expect, test } from 'vitest'
import { startService } from '../services/service'
import { launch, until } from './harness'

declare global {
  var __bootFail: (server: string) => void
}

test('the start page stays until the development server is there, however late', async () => {
  let isThere = false
  const server = await startService((_request, response) => {
    // Cuts the connection without an answer, so the address is known while nothing is served.
    if (!isThere) return void response.destroy()
    response.setHeader('Content-Type', 'text/html').end('<title>served</title><div id="root">page</div>')
  })
  try {
    const app = await launch({ env: { DEV_SERVER_URL: server.url } })
    const page = await app.page(({ url }) => url.includes('loading.html'))
    await until('the first attempt', () => app.output.includes('开始加载开发服务器'))
    // Brings up the failure message now, without waiting for the app to give up.
    await page.evaluate((url) => __bootFail(url), server.url)
    expect(await page.getByRole('alert').textContent()).toContain(server.url)

    isThere = true
    await app.window(({ url }) => url.startsWith(server.url))
    await until('the page in the log', () => app.output.includes('应用页面已提交'))
  } finally {
    await server.close()
  }
})
