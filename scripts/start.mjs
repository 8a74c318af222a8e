// npm start: sets the machine up, builds and opens the application.
import { spawn } from 'node:child_process'
import { join } from 'node:path'
import { build, buildFailed } from './build.mjs'
import { ensurePackages } from './setup/packages.mjs'
import { ensureSystem } from './setup/system.mjs'
import { GIVE_BACK } from './setup/memory.mjs'
import { findElectron } from './setup/electron.mjs'
import { ROOT, isCommand, say, stop } from './setup/root.mjs'

/**
 * Opens the application and ends with its exit code.
 * @param {string[]} args for the application
 * @param {NodeJS.ProcessEnv} [env] beside this process's own
 */
export async function start(args, env = {}) {
  await ensurePackages()
  const display = process.platform !== 'linux' || !!(process.env.DISPLAY || process.env.WAYLAND_DISPLAY)
  // Electron has no windows without a display; our stand-in has.
  const electron = display ? await findElectron() : null
  if (!electron) await ensureSystem()
  await build(electron ? 'electron' : 'host', !env.DEV_SERVER_URL).catch((error) => stop(buildFailed(error)))
  if (!display) say('这台机器没有显示器，窗口在后台打开（不可见）。按 Ctrl+C 结束。')

  // Chromium's sandbox refuses to run as root.
  const sandbox = process.getuid?.() === 0 ? ['--no-sandbox'] : []
  const [command, ...before] = electron
    ? [electron, ROOT, ...sandbox]
    : [process.execPath, '--enable-source-maps', join(ROOT, 'build/host/main.cjs')]
  const child = spawn(command, [...before, ...args], {
    cwd: ROOT,
    env: { ...GIVE_BACK, ...process.env, ...env },
    stdio: 'inherit',
  })
  // The application closes its windows in order; this process only waits for it.
  for (const signal of /** @type {const} */ (['SIGINT', 'SIGTERM', 'SIGHUP'])) {
    process.on(signal, () => child.kill(signal))
  }
  return new Promise((done) => {
    child.once('error', (error) => stop(`应用打不开：${error.message}`))
    child.once('close', (code, signal) => done(code ?? (signal ? 1 : 0)))
  })
}

if (isCommand(import.meta.url)) process.exitCode = await start(process.argv.slice(2))
