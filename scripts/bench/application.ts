// The application on a data folder, as a measurement starts it.
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { launch, until, type Application } from '../../test/app/harness'
import { startServices } from '../../test/services/all'
import { ROOT } from '../setup/root.mjs'

/** How long the main process had no time since the last question. */
export async function blocked(app: Application): Promise<{ all: number; longest: number }> {
  const said = () => app.output.match(/^\[blocked\] .*$/gm) ?? []
  // Counted before the signal, so that the answer is told from older ones: with two lines already
  // there, the wait is for index 2.
  const before = said().length
  process.kill(app.pids.at(-1)!, 'SIGUSR2')
  const line = await until('the main process to tell', () => said()[before])
  // "[blocked] 12.5 8" splits into three parts; dropping the first leaves 12.5 in all and 8 at
  // most at once.
  const [all, longest] = line.split(' ').slice(1).map(Number)
  return { all: all!, longest: longest! }
}

/**
 * `options` is added to NODE_OPTIONS behind the blocked-time hook. The other entries are spread
 * last and win over the services' variables; a NODE_OPTIONS among them would push out the hook,
 * and `blocked` would get no answer.
 */
export async function startOn(
  dataDir: string,
  { options = '', ...env }: Record<string, string> = {},
): Promise<{ app: Application; end: () => Promise<void> }> {
  const services = await startServices()
  writeFileSync(join(dataDir, 'settings.json'), JSON.stringify(services.settings))
  const app = await launch({
    dataDir,
    env: {
      ...services.env,
      NODE_OPTIONS: `--import=${join(ROOT, 'scripts/bench/blocked.mjs')} ${options}`,
      ...env,
    },
  })
  // The services close last, so they are still there while the application quits.
  const end = async () => {
    await app.quit()
    await app.stop()
    await services.close()
  }
  return { app, end }
}
