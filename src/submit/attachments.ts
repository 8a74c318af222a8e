/** The recordings and files that a pupil hands in with an assignment. */
import type { SubmitFile } from '../../common/records/assignment'
import { changeStored } from '../assignment/actions'
import { bridge, plainMessage } from '../bridge'

export const MAX_SUBMIT_FILES = 10
export const FULL = `最多 ${MAX_SUBMIT_FILES} 个附件，先删一个再加`

/**
 * webm stands in both lists, since it can hold sound alone or a picture as well. The recorder's
 * check of local files uses these lists too.
 */
export const AUDIO_EXTENSIONS = ['mp3', 'wav', 'm4a', 'aac', 'ogg', 'flac', 'webm', 'amr']
export const VIDEO_EXTENSIONS = ['mp4', 'mov', 'webm', 'avi', 'mkv', 'm4v', '3gp']

/**
 * Only the part after the last dot counts: work.tar.GZ gives gz, and a name without a dot gives an
 * empty string.
 */
const extensionOf = (name: string): string => /\.([^.]*)$/.exec(name)?.[1]?.toLowerCase() ?? ''

/**
 * Audio is tested first, so clip.webm becomes audio even if it has a picture. The record dialog
 * avoids this by passing its own kind.
 */
export function uploadKindOf(name: string): SubmitFile['kind'] {
  const extension = extensionOf(name)
  if (AUDIO_EXTENSIONS.includes(extension)) return 'audio'
  return VIDEO_EXTENSIONS.includes(extension) ? 'video' : 'doc'
}

export const uploadKindLabel = (kind: SubmitFile['kind']): string =>
  kind === 'audio' ? '录音' : kind === 'video' ? '录像' : '文件'

/**
 * Units step by 1024: 1536 gives 2 KB and 5242880 gives 5.0 MB. A missing or unreadable size
 * counts as 0 B.
 */
export function formatFileSize(bytes: number): string {
  const size = Number(bytes) || 0
  if (size < 1024) return `${size} B`
  if (size < 1024 ** 2) return `${Math.round(size / 1024)} KB`
  if (size < 1024 ** 3) return `${(size / 1024 ** 2).toFixed(1)} MB`
  return `${(size / 1024 ** 3).toFixed(2)} GB`
}

/**
 * The change is applied to the list that changeStored supplies, not to one a component has drawn,
 * so callers don't overwrite with an outdated list. A falsy answer becomes an error.
 */
async function changeFiles(id: string, change: (files: SubmitFile[]) => SubmitFile[]): Promise<void> {
  const stored = await changeStored(id, ({ submitFiles = [] }) => ({ submitFiles: change(submitFiles) }))
  if (!stored) throw new Error('没有记到作业里，请再试一次')
}

/** Stores a file and notes it in the assignment; fails with a sentence unless both succeeded. */
export async function handInFile(
  id: string,
  file: { label: string; kind: SubmitFile['kind']; data: Blob },
  failed: '上传没成功' | '提交没成功',
): Promise<SubmitFile> {
  const { label, kind, data } = file
  // Reading the blob and storing it share one catch, so either failure gets the caller's opening
  // words and keeps its cause.
  const reply = await data
    .arrayBuffer()
    .then((bytes) => bridge.storeUpload({ name: label, data: new Uint8Array(bytes) }))
    .catch((error: unknown) => {
      throw new Error(`${failed}：${plainMessage(error)}`, { cause: error })
    })
  if (!reply.ok) throw new Error(reply.message || failed)
  // The stored name and the time together identify an entry, which is what removeFile compares.
  const added = { name: reply.name, label, kind, size: reply.size || data.size, at: Date.now() }
  await changeFiles(id, (files) => {
    // Checked against the list at the moment of writing, because several uploads may have started
    // while there was still room.
    if (files.length >= MAX_SUBMIT_FILES) throw new Error(FULL)
    return [...files, added]
  })
  return added
}

/** The same clip may have been handed in twice; only the one that was meant goes. */
export const removeFile = (id: string, { name, at }: SubmitFile): Promise<void> =>
  changeFiles(id, (files) => files.filter((file) => file.name !== name || file.at !== at))
