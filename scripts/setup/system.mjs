// Chromium and fonts: installed on Debian and Ubuntu as root, asked for elsewhere.
import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { withLock } from './lock.mjs'
import { LOCKS, say, stop } from './root.mjs'

const FONTS = ['fonts-noto-cjk', 'fonts-noto-color-emoji']
// Save dialogs and the opening of files matter only where somebody sees the windows.
const PACKAGES = [...FONTS, ...(process.env.DISPLAY ? ['zenity', 'xdg-utils'] : [])]

const BROWSERS = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'microsoft-edge']
const PLACES = [
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ...[process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA].flatMap((dir) =>
    dir
      ? [
          `${dir}\\Google\\Chrome\\Application\\chrome.exe`,
          `${dir}\\Microsoft\\Edge\\Application\\msedge.exe`,
        ]
      : [],
  ),
]

export function findBrowser() {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH
  const dirs = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const candidates = [...BROWSERS.flatMap((name) => dirs.map((dir) => join(dir, name))), ...PLACES]
  return candidates.find((file) => existsSync(file)) ?? null
}

/** Debian packages that are not installed. */
function missing() {
  const { stdout } = spawnSync('dpkg-query', ['-W', '-f', '${Package}=${db:Status-Status}\n', ...PACKAGES], {
    encoding: 'utf8',
  })
  const known = (stdout ?? '').split('\n')
  return [
    ...(findBrowser() ? [] : ['chromium']),
    ...PACKAGES.filter((name) => !known.includes(`${name}=installed`)),
  ]
}

/** @param {string[]} args */
function apt(args) {
  const { status, stdout, stderr } = spawnSync(
    'apt-get',
    // Another installation on this machine may be running.
    ['-o', 'DPkg::Lock::Timeout=600', '-qq', ...args],
    {
      encoding: 'utf8',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  )
  return status === 0 ? '' : (stderr || stdout).trim() || '没有说明原因'
}

/** Makes sure that there is a browser and lets everything that this command starts know its path. */
export async function ensureSystem() {
  const debian = existsSync('/usr/bin/apt-get')
  if (debian && process.getuid?.() === 0 && missing().length) {
    await withLock(LOCKS, 'system', () => {
      const names = missing()
      if (!names.length) return
      say(`正在安装系统组件：${names.join('、')}…`)
      // A failed update may still leave usable lists; the installation tells.
      apt(['update'])
      const failure = apt(['install', '-y', '--no-install-recommends', ...names])
      if (failure) say(`系统组件没有装全：${failure}`)
    })
  }
  const browser = findBrowser()
  if (browser) {
    process.env.CHROMIUM_PATH = browser
    return
  }
  stop(
    debian
      ? `缺少 Chromium 浏览器，请先安装：sudo apt-get install chromium ${FONTS.join(' ')}`
      : '缺少浏览器，请先安装 Chromium 或 Chrome；装在别处时用环境变量 CHROMIUM_PATH 指明它的路径。',
  )
}
