import fs from 'node:fs'
import path from 'node:path'
import { app } from 'electron'
import type { KwsStartReply } from '../../common/records/voice'
import { whenFree } from '../base/busy'
import { machineRoot } from '../base/dataRoot'
import { errorText, logLine } from '../base/log'
import type { Asker } from '../base/windows'
import { handle, listen } from '../ipc/handle'
import { checkModel, resolveModelFiles, WAKE_WORD_TEXT, writeKeywordsFile } from './wakeWordModel'
import { WakeProcess } from './wakeWordProcess'

/** The engine's script lies beside the main process's own file. */
const ENGINE_SCRIPT = path.join(__dirname, 'kws.cjs')

/** Development runs may keep a model apart from the resources that are packed. */
function modelDir(): string {
  if (app.isPackaged) return path.join(process.resourcesPath, 'kws')
  const apart = path.join(app.getAppPath(), 'kws-data')
  return fs.existsSync(apart) ? apart : path.join(app.getAppPath(), 'resources', 'kws')
}

/** Outside the model folder, which may be read-only after installation. */
const keywordsFile = () => path.join(machineRoot(), 'kws', 'keywords.txt')

/** A detector with its keywords file in place. */
export function makeDetector(script = ENGINE_SCRIPT): WakeProcess {
  return new WakeProcess(script, modelDir(), keywordsFile())
}

export const writeKeywords = (): void => writeKeywordsFile(keywordsFile())

let detector: WakeProcess | undefined
/** Stays set until the application ends: the page then keeps its call awake without asking again and again. */
let loadFailed = false

function turnOff(reason: string): void {
  loadFailed = true
  detector?.end()
  logLine('kws', reason)
}

async function start(script?: string): Promise<KwsStartReply> {
  if (loadFailed) return { ok: false, reason: '唤醒模型不可用（详见日志）' }
  try {
    await whenFree(writeKeywords)
    detector ??= makeDetector(script)
    const reply = await detector.start()
    if (!reply.ok) {
      turnOff(reply.reason)
      return reply
    }
    if (reply.files) {
      const names = Object.values(reply.files).join(',')
      logLine('kws', `✅ 唤醒模型已加载 词=${WAKE_WORD_TEXT} 目录=${modelDir()} 文件=${names}`)
    }
    return { ok: true }
  } catch (error) {
    turnOff(`❌ 唤醒引擎启动异常：${errorText(error)}`)
    return { ok: false, reason: errorText(error) }
  }
}

async function feed(from: Asker, samples: Float32Array): Promise<void> {
  if (!detector || loadFailed) return
  try {
    const keyword = await detector.feed(Float32Array.from(samples))
    if (!keyword) return
    logLine('kws', `🎯 唤醒词命中：${keyword}`)
    from.send('kws:detected', keyword)
  } catch (error) {
    // Frames that were under way together fail together, and the page needs to hear it once.
    if (loadFailed) return
    turnOff(`⚠️ 检测异常（已停用唤醒词）：${errorText(error)}`)
    from.send('kws:failed')
  }
}

/** Without starting the engine, which takes a while. */
function hasModel(): boolean {
  if (loadFailed) return false
  try {
    const files = resolveModelFiles(modelDir())
    if (files) checkModel(modelDir(), files)
    return !!files
  } catch {
    return false
  }
}

export function registerWakeWord(script?: string): void {
  handle('kws:ready', hasModel)
  handle('kws:start', () => start(script))
  listen('kws:feed', (from, samples) => void feed(from, samples))
  handle('kws:stop', () => {
    detector?.stop()
    return true
  })
}
