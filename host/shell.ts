// `shell`: opens things with the system's own programs.
import { spawn } from 'node:child_process'
import { existsSync } from 'node:fs'
import { findProgram } from './browser/find'
import { isHeadless } from './browser/launch'
import { record } from './records'

const OPENERS: Partial<Record<NodeJS.Platform, string>> = {
  linux: 'xdg-open',
  darwin: 'open',
  win32: 'explorer',
}
const NO_OPENER = '这台机器上没有显示器，或者没有能打开它的系统程序。'

/** A test that stands in for the system's programs says whether they can open things. */
let pretended: boolean | undefined

export function pretendOpener(works: boolean): void {
  pretended = works
}

/** Starts the system's opener; resolves once it has taken the thing over, and rejects when nothing opened. */
function open(thing: string): Promise<void> {
  if (pretended) return Promise.resolve()
  const program =
    isHeadless() || pretended === false ? undefined : findProgram(OPENERS[process.platform] ?? '')
  if (!program) return Promise.reject(new Error(NO_OPENER))
  return new Promise((resolve, reject) => {
    const child = spawn(program, [thing], { detached: true, stdio: 'ignore' })
    child.once('error', reject)
    child.once('exit', (code) => (code === 0 ? resolve() : reject(new Error(NO_OPENER))))
    // Some openers stay as long as the program that they started.
    setTimeout(resolve, 3000).unref()
    child.unref()
  })
}

export const shell = {
  async openExternal(url: string): Promise<void> {
    record('open-external', url)
    // Throws for what is no address, which an opener might take for a file or a switch.
    await open(new URL(url).href)
  },
  /** Answers an empty text, or why it failed. */
  async openPath(path: string): Promise<string> {
    record('open-path', path)
    if (!existsSync(path)) return '文件不存在'
    return open(path).then(
      () => '',
      (error: Error) => error.message,
    )
  },
}
