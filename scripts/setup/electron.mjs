// Finds Electron's program, or fetches it once. The npm package holds only the code that downloads it.
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, readdirSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { withLock } from './lock.mjs'
import { BUILD, LOCKS, ROOT, say } from './root.mjs'

const PACKAGE = join(ROOT, 'node_modules/electron')
const FAILED = join(BUILD, '.electron-unavailable')
const DAY = 24 * 60 * 60 * 1000
/** A download that brings nothing for this long has failed. */
const STALL = 20_000

function installed() {
  try {
    const dist = process.env.ELECTRON_OVERRIDE_DIST_PATH ?? join(PACKAGE, 'dist')
    const program = join(dist, readFileSync(join(PACKAGE, 'path.txt'), 'utf8'))
    return existsSync(program) ? program : null
  } catch {
    return null
  }
}

function failedLately() {
  try {
    return Date.now() - statSync(FAILED).mtimeMs < DAY
  } catch {
    return false
  }
}

/** @param {string} dir */
function sizeOf(dir) {
  try {
    return readdirSync(dir, { recursive: true, encoding: 'utf8' }).reduce((sum, file) => {
      return sum + (statSync(join(dir, file), { throwIfNoEntry: false })?.size ?? 0)
    }, 0)
  } catch {
    return 0
  }
}

async function download() {
  // Its own temporary folder shows whether anything is arriving.
  const tmp = join(BUILD, '.electron-download')
  mkdirSync(tmp, { recursive: true })
  const child = spawn(process.execPath, [join(PACKAGE, 'install.js')], {
    env: { ...process.env, TMPDIR: tmp, TEMP: tmp, TMP: tmp },
    stdio: 'ignore',
  })
  let size = 0
  let last = Date.now()
  const watch = setInterval(() => {
    const now = sizeOf(tmp) + sizeOf(join(PACKAGE, 'dist'))
    if (now !== size) [size, last] = [now, Date.now()]
    if (Date.now() - last > STALL) child.kill('SIGKILL')
  }, 1000)
  await new Promise((done) => child.once('close', done).once('error', done))
  clearInterval(watch)
  rmSync(tmp, { recursive: true, force: true })
}

/** The path of Electron's program, or null where it can't be had. */
export async function findElectron() {
  if (installed() || failedLately()) return installed()
  return withLock(LOCKS, 'electron', async () => {
    if (installed() || failedLately()) return installed()
    say('正在下载 Electron（约 120 MB）…')
    await download()
    if (!installed()) {
      writeFileSync(FAILED, '')
      say('下载不到 Electron，改用本机的浏览器打开（明天会再试）。')
    }
    return installed()
  })
}
