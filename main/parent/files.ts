/*
 * Gives the page the files exchanged with parents: as a copy to save, as bytes, or opened in
 * another program. Each of the three first turns kind and id into a path through resolveFile, so
 * the page never names a path itself. What fails later, in reading, writing or opening, comes back
 * as a reply with a sentence for the pupil.
 */
import { BUTTONS } from '../../common/names'
import { realpath } from 'node:fs/promises'
import { shell } from 'electron'
import { isChinese } from '../../common/text/chinese'
import type { OkReply, ParentSaveReply } from '../../common/records/parent'
import type { BytesReply } from '../../common/records/shell'
import { whenFree } from '../base/busy'
import { askSavePath } from '../base/dialogs'
import { diskErrorText } from '../base/diskError'
import { readBytes } from '../base/files'
import { errorText } from '../base/log'
import { baseName, isFile } from '../base/userFiles'
import type { Asker } from '../base/windows'
import { writeOut } from '../base/writeOut'
import { isProgram } from './fileNames'
import { findReceived } from './inbox'
import { findSent } from './sent'
import { refuse } from './tell'

export const GONE = '文件不在了（可能已被清理）'

/** The file that a row of the page means; nothing once it has gone. */
async function resolveFile(kind: string, id: number) {
  // Any kind but "sent" is looked up among the received files. An entry can outlast its file, so
  // the disk is asked as well.
  const file = await whenFree(() => (kind === 'sent' ? findSent(id) : findReceived(id)))
  return file && isFile(file.path) ? file : null
}

export async function saveParentFileAs(from: Asker, kind: string, id: number): Promise<ParentSaveReply> {
  const file = await resolveFile(kind, id)
  if (!file) return refuse(GONE)
  try {
    // The name may come from a phone and contain folders; only its last part is suggested.
    const path = await askSavePath(from, { title: '保存文件', defaultPath: baseName(file.fileName) })
    if (path === null) return { ok: false, canceled: true }
    // The whole file is read before writeOut begins, so a failed read leaves an existing file at
    // the target as it was.
    await writeOut(path, await readBytes(file.path))
    return { ok: true, path }
  } catch (error) {
    return refuse(`保存没成功：${diskErrorText(error)}`)
  }
}

export async function readParentFile(kind: string, id: number): Promise<BytesReply> {
  const file = await resolveFile(kind, id)
  if (!file) return { ok: false, message: GONE }
  try {
    return { ok: true, data: new Uint8Array(await readBytes(file.path)) }
  } catch (error) {
    return { ok: false, message: diskErrorText(error) }
  }
}

export async function openParentFile(kind: string, id: number): Promise<OkReply> {
  const file = await resolveFile(kind, id)
  if (!file) return refuse(GONE)
  try {
    // Windows warns of programs from outside only when a browser has marked them. The list of sent files may have come
    // from outside as well, with an imported backup.
    const opened = await realpath(file.path).catch(() => file.path)
    // Both names count: a link called 作业.docx that leads to 作业.exe is refused for its target, and
    // a link called 作业.exe for its own name. If the target can't be found out, the path itself
    // stands in for it.
    if ([file.path, opened].some(isProgram)) {
      const sure = kind === 'sent' ? '确认它没有问题' : '确认是家长发的'
      return refuse(`这个文件是程序，不能直接打开。${sure}，再点「${BUTTONS.download}」保存到电脑上`)
    }
    // openPath reports a failure as a text instead of rejecting, so the catch below doesn't see
    // it. That text is quoted only if it is Chinese.
    const problem = await shell.openPath(file.path)
    if (!problem) return { ok: true }
    return refuse(
      isChinese(problem)
        ? problem
        : `电脑上没有能打开它的程序。可以先点「${BUTTONS.download}」，再用别的程序打开`,
    )
  } catch (error) {
    return refuse(`打开失败：${errorText(error)}`)
  }
}
