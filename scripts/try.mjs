// npm run try: the application with stand-in services and an empty data folder of its own.
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensurePackages } from './setup/packages.mjs'
import { ROOT, say } from './setup/root.mjs'
import { start } from './start.mjs'

await ensurePackages()
const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(ROOT, 'scripts/try/services.ts'), {
  root: ROOT,
  configFile: false,
})
const { settings, env } = await /** @type {typeof import('./try/services')} */ (module).startServices()

// The system's place for application data, for this run only.
const home = mkdtempSync(join(tmpdir(), 'pelomi-try-'))
process.on('exit', () => rmSync(home, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 }))
const data = join(home, JSON.parse(readFileSync(join(ROOT, 'package.json'), 'utf8')).name)
mkdirSync(data)
writeFileSync(join(data, 'settings.json'), JSON.stringify(settings, null, 2))

say('试用：服务都是模拟的，关闭后不留下任何数据。')
const places = { XDG_CONFIG_HOME: home, APPDATA: home }
process.exit(await start([], { ...env, ...places }, [`--user-data-dir=${data}`]))
