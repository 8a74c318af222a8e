// Finds the installed browser that shows the windows.
import { accessSync, constants, statSync } from 'node:fs'
import { delimiter, join } from 'node:path'

/**
 * In order of preference: `chromium` in the last folder of PATH wins over `google-chrome` in the
 * first.
 */
const NAMES = ['chromium', 'chromium-browser', 'google-chrome-stable', 'google-chrome', 'chrome']

const MISSING =
  '没有找到 Chromium 浏览器：请先安装它（Debian 上是 apt install chromium），或用环境变量 CHROMIUM_PATH 写明它的位置。'

function isProgram(path: string): boolean {
  try {
    accessSync(path, constants.X_OK)
    // Folders can pass the check for execution too, so only a file counts. A missing path throws
    // and ends as false.
    return statSync(path).isFile()
  } catch {
    return false
  }
}

/** The path of a program that is on PATH. */
export function findProgram(name: string): string | undefined {
  // Empty entries are dropped; joined with a name they would point into the working directory.
  const folders = (process.env.PATH ?? '').split(delimiter).filter(Boolean)
  const endings = process.platform === 'win32' ? ['.exe'] : ['']
  return folders.flatMap((dir) => endings.map((ending) => join(dir, name + ending))).find(isProgram)
}

export function findBrowser(): string {
  const chosen = process.env.CHROMIUM_PATH
  if (chosen) {
    if (isProgram(chosen)) return chosen
    // A wrong choice is reported instead of quietly starting another browser.
    throw new Error(`环境变量 CHROMIUM_PATH 指向的 ${chosen} 不是可以运行的程序。`)
  }
  for (const name of NAMES) {
    const path = findProgram(name)
    if (path) return path
  }
  throw new Error(MISSING)
}
