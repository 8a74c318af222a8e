import http from 'node:http'
import https from 'node:https'
import path from 'node:path'
import {
  configureRequestOptions,
  configureRequestUrl,
  HttpExecutor,
  type DownloadOptions,
} from 'builder-util-runtime'
import { app } from 'electron'
import { NsisUpdater } from 'electron-updater'
import { logLine } from '../base/log'
import { FEED_URL } from './feed'

/** Requests through Node, like all others of the main process. */
class NodeExecutor extends HttpExecutor<http.ClientRequest> {
  createRequest(options: http.RequestOptions, callback: (response: http.IncomingMessage) => void) {
    return (options.protocol === 'https:' ? https : http).request(options, callback)
  }

  download(url: URL, destination: string, options: DownloadOptions): Promise<string> {
    return options.cancellationToken.createPromise<string>((resolve, reject, onCancel) => {
      const request: http.RequestOptions = { headers: options.headers ?? undefined }
      configureRequestUrl(url, request)
      configureRequestOptions(request)
      const callback = (error: Error | null) => (error ? reject(error) : resolve(destination))
      this.doDownload(request, { destination, options, onCancel, responseHandler: null, callback }, 0)
    })
  }
}

/** What the update client needs to know of the application. */
const adapter = () => ({
  version: app.getVersion(),
  name: app.getName(),
  // Otherwise the client refuses to work in development runs.
  isPackaged: true,
  appUpdateConfigPath: app.isPackaged
    ? path.join(process.resourcesPath, 'app-update.yml')
    : path.join(app.getAppPath(), 'main/update/dev-app-update.yml'),
  userDataPath: app.getPath('userData'),
  // The installer leaves its copy there, of which an update then loads only what changed.
  baseCachePath: (app.isPackaged && process.env.LOCALAPPDATA) || app.getPath('userData'),
  whenReady: () => Promise.resolve(),
  relaunch: () => app.relaunch(),
  quit: () => app.quit(),
  onQuit: () => undefined,
})

/** The update client: loads and installs nothing unless it is told to, and never an older version. */
export function createClient(): NsisUpdater {
  const client = new NsisUpdater(null, adapter())
  // Before the feed is set, which takes the executor over.
  Object.assign(client, { httpExecutor: new NodeExecutor() })
  const log = (message?: unknown) => logLine('update', String(message))
  client.logger = { info: log, warn: log, error: log }
  client.setFeedURL({ provider: 'generic', url: FEED_URL, channel: 'latest' })
  client.autoDownload = false
  client.autoInstallOnAppQuit = false
  client.allowDowngrade = false
  client.disableWebInstaller = true
  return client
}
