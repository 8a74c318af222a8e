// A service that sends every caller on to another server, and that server.
import { onTestFinished } from 'vitest'
import { sendJson, startService } from './service'

/** Where the caller is sent must stay without requests. */
export async function startRedirect() {
  const other = await startService((_, response) => sendJson(response, { ok: true }))
  const service = await startService(({ path }, response) => {
    response.writeHead(307, { location: other.url + path }).end()
  })
  onTestFinished(async () => void (await Promise.all([other.close(), service.close()])))
  return { url: service.url, reached: () => [service.requests.length > 0, other.requests.length > 0] }
}
