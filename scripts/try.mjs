// npm run try: the application with stand-in services and an empty data folder of its own.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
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

const data = mkdtempSync(join(tmpdir(), 'pelomi-try-'))
process.on('exit', () => rmSync(data, { recursive: true, force: true, maxRetries: 5, retryDelay: 200 }))
writeFileSync(join(data, 'settings.json'), JSON.stringify(settings, null, 2))

say('试用：服务都是模拟的，关闭后不留下任何数据。')
process.exit(await start([`--user-data-dir=${data}`], env))
