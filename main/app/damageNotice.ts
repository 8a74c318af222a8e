import path from 'node:path'
import { BrowserWindow, dialog } from 'electron'
import { errorText, logLine } from '../base/log'

/** By the folder that holds the records; the others are missed by nobody. */
const NAMES: Record<string, string> = {
  assignments: '作业',
  wrongbook: '错题库',
  askbag: '疑问袋',
  knowledge: '知识点',
  chat: '聊天记录',
  reward: '星星',
}
/** The records are read one after another while the window opens. */
const TOGETHER_MS = 3000

const found = new Set<string>()
let timer: NodeJS.Timeout | undefined

/** An empty list in the place of damaged records would look as if everything had been deleted. */
export function noticeDamage(file: string): void {
  const name = NAMES[path.basename(path.dirname(file))]
  if (!name || found.has(name)) return
  found.add(name)
  clearTimeout(timer)
  timer = setTimeout(() => void tell(path.dirname(path.dirname(file))), TOGETHER_MS)
}

async function tell(folder: string): Promise<void> {
  const options = {
    type: 'warning' as const,
    title: '有些记录读不出来',
    message: `「${[...found].join('、')}」的文件损坏了，暂时显示不出来。`,
    detail: `原来的文件没有删除，还在 ${folder}。\n如果做过备份，请打开「设置 → 数据备份、导入」，把最近的备份导入回来。`,
    buttons: ['知道了'],
  }
  const owner = BrowserWindow.getAllWindows()[0]
  try {
    await (owner ? dialog.showMessageBox(owner, options) : dialog.showMessageBox(options))
  } catch (error) {
    logLine('store', `没能提示记录损坏：${errorText(error)}`)
  }
}
