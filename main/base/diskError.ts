import { FileBusy } from './busy'
import { errorText } from './log'

const SENTENCES: Record<string, string> = {
  ENOSPC: '磁盘空间不够了，请清理一些空间再试',
  EDQUOT: '磁盘空间不够了，请清理一些空间再试',
  EACCES: '没有权限读写这个位置，请换一个文件夹再试',
  EPERM: '没有权限读写这个位置，或者文件正被别的程序打开',
  EROFS: '这个位置是只读的，请换一个文件夹再试',
  EBUSY: '文件正被别的程序打开，请先关掉它再试',
  ENOENT: '文件或文件夹已经不在原来的位置了',
  EIO: '磁盘读写出错，请检查磁盘或 U 盘是否插好',
  ENAMETOOLONG: '文件夹的路径太长，请换一个位置再试',
}

const codeOf = (error: unknown) => (error as NodeJS.ErrnoException | null)?.code ?? ''

/** What any request may meet and a family can end: a full disk, or one that doesn't work. */
export const isDiskFault = (error: unknown): boolean => ['ENOSPC', 'EDQUOT', 'EIO'].includes(codeOf(error))

/** Whether a stored file could not be read or written; failures of the network name no file. */
export const isFileError = (error: unknown): boolean => {
  const { path, syscall } = (error ?? {}) as NodeJS.ErrnoException
  return codeOf(error) !== '' && !!path && !!syscall && !/^(?:connect|spawn)/.test(syscall)
}

/** What a failure of the disk means; nothing for any other. */
export const diskSentence = (error: unknown): string | undefined =>
  error instanceof FileBusy ? error.message : SENTENCES[codeOf(error)]

/** What a pupil reads when his work could not be stored or read: he has chosen no place that he could change. */
export function storedFileText(error: unknown): string {
  if (isDiskFault(error)) return SENTENCES[codeOf(error)]!
  return isFileError(error) ? '电脑上的文件没能读写，这次没有成功。请过一会儿再试' : errorText(error)
}

/** A sentence that a parent can act on, followed by the system's own words for whoever helps them. */
export function diskErrorText(error: unknown): string {
  const sentence = diskSentence(error)
  return sentence && !(error instanceof FileBusy) ? `${sentence}（${errorText(error)}）` : errorText(error)
}
