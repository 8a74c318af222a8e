import { expect, test } from 'vitest'
import { startService, type Answer } from '../services/service'
import { launch, until } from './harness'

declare global {
  var __bootFail: (server: string) => void
}

const answer: Answer = (_request, response) =>
  void response.setHeader('Content-Type', 'text/html').end('<title>served</title><div id="root">page</div>')

test('the start page stays until the development server is there, however late', async () => {
  const early = await startService(answer)
  await early.close()
  const app = await launch({ env: { DEV_SERVER_URL: early.url } })
  const page = await app.page(({ url }) => url.includes('loading.html'))
  await until('the first attempt', () => app.output.includes('开始加载开发服务器'))
  await page.evaluate((server) => __bootFail(server), early.url)
  expect(await page.getByRole('alert').textContent()).toContain(early.url)

  const server = await startService(answer, { port: Number(new URL(early.url).port) })
  try {
    await app.window(({ url }) => url.startsWith(server.url))
    await until('the page in the log', () => app.output.includes('应用页面已提交'))
  } finally {
    await server.close()
  }
})
