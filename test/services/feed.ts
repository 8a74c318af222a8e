// Stands in for the web folder of released versions: the version file, the installer and its digest.
import { createHash } from 'node:crypto'
import { sendJson, startService, type Service } from './service'

export interface ReleaseFeed extends Service {
  /** The address as the application takes it. */
  feedUrl: string
  /** What latest.json answers; a number is a status, and null no answer at all. */
  latest: unknown
  /** The newest version as the update client sees it. */
  version: string
  installer: Buffer
  /** What a request for the installer really gets; null is a file that is not there. */
  served: Buffer | null
  /** The network wants its guests to log in first, and answers everything with this page. */
  loginPage?: string
  /** Each connection ends before the answer or within it. */
  breaks?: 'before' | 'within'
}

export async function startReleaseFeed(): Promise<ReleaseFeed> {
  const service = await startService(({ path }, response) => {
    const file = path.replace(/^\/releases\//, '')
    const { latest, installer, served, version } = feed
    if (feed.loginPage) {
      response.setHeader('Content-Type', 'text/html; charset=utf-8')
      return void response.end(feed.loginPage)
    }
    if (feed.breaks) {
      if (feed.breaks === 'within') response.writeHead(200, { 'Content-Length': 100 }).write('{"version')
      return void setTimeout(() => response.destroy(), 20)
    }
    const name = `Pelomi-Setup-${version}.exe`
    if (file === 'latest.json') {
      if (typeof latest === 'number') return sendJson(response, {}, latest)
      return latest === null ? undefined : sendJson(response, latest)
    }
    // The client asks for the file of the system that it runs on.
    if (/^latest(-\w+)*\.yml$/.test(file)) {
      const sha512 = createHash('sha512').update(installer).digest('base64')
      response.end(
        `version: ${version}\nfiles:\n  - url: ${name}\n    sha512: ${sha512}\n    size: ${installer.length}\n` +
          `path: ${name}\nsha512: ${sha512}\nreleaseDate: '2026-01-01T00:00:00.000Z'\n`,
      )
      return
    }
    if (file !== name || !served) return sendJson(response, {}, 404)
    response.writeHead(200, { 'Content-Length': served.length })
    response.end(served)
  })
  const installer = Buffer.alloc(300_000, 'installer ')
  const feedUrl = `${service.url}/releases/`
  const feed: ReleaseFeed = Object.assign(service, {
    feedUrl,
    latest: {
      version: '99.1.0',
      downloadUrl: `${feedUrl}Pelomi-Setup-99.1.0.exe`,
      releaseNotes: '错题本可以按学科筛选了。',
      releaseDate: '2026-01-01',
    },
    version: '99.1.0',
    installer,
    served: installer,
  })
  return feed
}
