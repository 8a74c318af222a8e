import { settingsPlace } from '../../common/names'
import path from 'node:path'
import { errorText, logLine } from '../base/log'
import { warn } from './warn'

/** By the file or by the folder that holds the records; the others are missed by nobody. */
const NAMES: Record<string, string> = {
  'settings.json': '设置',
  'favorites.json': '收藏的导图',
  assignments: '作业',
  wrongbook: '错题库',
  askbag: '疑问袋',
  knowledge: '知识点',
  chat: '聊天记录',
  reward: '星星',
}
/** The records are read one after another while the window opens. */
const TOGETHER_MS = 3000

interface Damage {
  name: string
  folder: string
  /** The rest of it still shows. */
  partly: boolean
}

const found: Damage[] = []
let told = 0
let timer: NodeJS.Timeout | undefined

/** An empty list in the place of damaged records would look as if everything had been deleted. */
export function noticeDamage(file: string, partly: boolean): void {
  const folder = path.dirname(file)
  const name = NAMES[path.basename(file)] ?? NAMES[path.basename(folder)]
  if (!name || found.some((one) => one.name === name)) return
  found.push({ name, folder, partly })
  clearTimeout(timer)
  timer = setTimeout(() => void tell(found.slice(told)), TOGETHER_MS)
}

const SETTINGS = NAMES['settings.json']

/** What became of the records, in words. */
function damageText(damages: readonly Damage[]): string {
  const sentence = (which: readonly Damage[], what: string) =>
    which.length > 0 ? [`「${which.map(({ name }) => name).join('、')}」${what}`] : []
  const records = damages.filter(({ name }) => name !== SETTINGS)
  return [
    ...sentence(
      records.filter(({ partly }) => !partly),
      '的文件损坏了，暂时显示不出来。',
    ),
    ...sentence(
      records.filter(({ partly }) => partly),
      '的文件有一部分损坏了，坏掉的内容暂时显示不出来，其余的都还在。',
    ),
    ...sentence(
      damages.filter(({ name }) => name === SETTINGS),
      '的文件损坏了，现在用的是默认设置，服务密钥要请家长重新填写。',
    ),
  ].join('\n')
}

async function tell(damages: readonly Damage[]): Promise<void> {
  told = found.length
  const folders = [...new Set(damages.map(({ folder }) => folder))]
  try {
    await warn({
      title: '有些记录读不出来',
      message: damageText(damages),
      detail: `原来的文件没有删除，还在 ${folders.join('、')}。\n如果做过备份，请打开「${settingsPlace('data')}」，把最近的备份导入回来。`,
    })
  } catch (error) {
    logLine('store', `没能提示记录损坏：${errorText(error)}`)
  }
}
