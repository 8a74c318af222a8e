import { existsSync } from 'node:fs'
import type { SentItem } from '../../common/records/parent'
import { isRecord } from '../../common/settings/normalize'
import { fileAddress } from '../../common/text/fileAddress'
import { isOursToReach } from '../base/foreignPaths'
import { inLine } from '../base/inLine'
import { readJsonFile, replaceJsonLater, type JsonRead } from '../base/files'
import { toShape, type MembersOf } from '../base/shape'
import { baseName, isFile } from '../base/userFiles'
import { imageExists, imagePath } from '../images/images'
import { uploadExists, uploadPath } from '../images/uploads'
import { inboxFilePath } from './inbox'

const SENT_MAX = 300

const NOTHING = { id: 0, fileName: '文件', note: '', mime: '', createdAt: 0, srcPath: '', thumbUrl: '' }
const SHAPE = {
  id: 'number',
  fileName: 'text',
  note: 'text',
  mime: 'text',
  createdAt: 'number',
  srcPath: 'text',
  thumbUrl: 'text',
  there: 'flag',
} as const satisfies MembersOf<SentItem>

/** Whatever somebody has made of the list, the room that shows it must open. */
const itemsOf = (list: unknown[]): SentItem[] =>
  (toShape(list, [SHAPE]) as Partial<SentItem>[]).map((item) => ({ ...NOTHING, ...item }))

interface SentLedger {
  nextId: number
  items: SentItem[]
}

const sentFile = () => inboxFilePath('sent.json')

function ledgerOf(read: JsonRead): SentLedger {
  const stored = read.state === 'ok' && isRecord(read.value) ? read.value : {}
  const { nextId, items } = stored
  return typeof nextId === 'number' && Array.isArray(items)
    ? { nextId, items: itemsOf(items) }
    : { nextId: 1, items: [] }
}

const loadSent = () => ledgerOf(readJsonFile(sentFile()))

/** A stored file by its name alone: the entry may have come from another computer, whose folders lay elsewhere. */
function findStored(srcPath: unknown): { path: string; url: string } | undefined {
  const name = baseName(srcPath)
  if (name && imageExists(name)) return { path: imagePath(name), url: `appimg://${encodeURIComponent(name)}` }
  if (name && uploadExists(name)) return { path: uploadPath(name), url: fileAddress(name) }
  return undefined
}

/** What was sent to the parents, newest first; a file that has gone since has no picture any more. */
export const listSent = (): SentItem[] =>
  loadSent()
    .items.reverse()
    .map((item) => {
      const thumbUrl = (item.thumbUrl && findStored(item.srcPath)?.url) || ''
      return { ...item, thumbUrl, there: !!thumbUrl || pathOf(item) !== '' }
    })

/** Empty for a file that is not there. */
const pathOf = ({ srcPath }: SentItem): string =>
  isOursToReach(srcPath) && isFile(srcPath) ? srcPath : (findStored(srcPath)?.path ?? '')

/** Only the fact and the place are kept, never a copy. Losing the entry must not undo what was sent. */
export async function recordSent({
  fileName,
  note,
  mime,
  srcPath,
  thumbUrl,
}: Omit<SentItem, 'id' | 'createdAt'>): Promise<void> {
  const createdAt = Date.now()
  const add = async () => {
    const read = readJsonFile(sentFile())
    const { nextId, items } = ledgerOf(read)
    items.push({
      id: nextId,
      fileName: (fileName || '文件').slice(0, 120),
      note: note.slice(0, 200),
      mime,
      createdAt,
      srcPath,
      thumbUrl: existsSync(srcPath) ? thumbUrl : '',
    })
    await replaceJsonLater(sentFile(), { nextId: nextId + 1, items: items.slice(-SENT_MAX) }, read)
  }
  try {
    await inLine('parent-sent', add)
  } catch (error) {
    console.warn('[parentLink] 发送台账落盘失败', error)
  }
}

export function findSent(id: number): { path: string; fileName: string } | null {
  const item = loadSent().items.find((one) => one.id === id)
  if (!item) return null
  return { path: pathOf(item), fileName: item.fileName }
}
