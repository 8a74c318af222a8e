/** The files that went between the parents and this computer, as the room "发文件" lists them. */
import type { ParentStatus } from '../../common/records/parent'
import { fileAddress } from '../../common/text/fileAddress'
import { todayStr } from '../../common/time/date'

export interface ParentFileRow {
  kind: 'inbox' | 'sent'
  id: number
  fileName: string
  note: string
  createdAt: number
  /** What this page can show and print by itself. */
  look: 'image' | 'pdf' | 'other'
  /** Where a picture is loaded from; empty for files that lie outside of the stored ones. */
  fileUrl: string
  /** The file that was sent has been removed since. */
  gone: boolean
}

/** The ids of either side begin at 1. */
export const rowKey = ({ kind, id }: ParentFileRow): string => `${kind}-${id}`

const IMAGE_NAME = /\.(?:png|jpe?g|webp|bmp|gif)$/i
/** Phones take photos in forms that no browser shows, and a vector picture can keep the window busy for ever. */
const STRANGE_IMAGE = /hei[cf]|tiff?$|svg/i

/** Letters behind the last dot; a "3.1" in a title is none. */
const ENDING = /\.[a-z]\w{1,4}$/i

/** What claims to be a PDF might be anything, so a name that ends as other files do counts for more than the type. */
function lookOf({ fileName, mime }: { fileName: string; mime: string }): ParentFileRow['look'] {
  if (/\.pdf$/i.test(fileName) || (/^application\/pdf\b/i.test(mime) && !ENDING.test(fileName))) return 'pdf'
  if (IMAGE_NAME.test(fileName)) return 'image'
  return /^image\//i.test(mime) && !STRANGE_IMAGE.test(mime) ? 'image' : 'other'
}

/** Newest first; with a `day`, only those of that day. */
export function fileRows(
  status: Pick<ParentStatus, 'inbox' | 'sent'> | undefined,
  kind: ParentFileRow['kind'],
  day = '',
): ParentFileRow[] {
  const rows: ParentFileRow[] =
    kind === 'inbox'
      ? (status?.inbox ?? []).map(({ path, mime, ...file }) => {
          const fileUrl = fileAddress(path.split(/[\\/]/).at(-1) ?? '')
          return { kind, ...file, look: lookOf({ ...file, mime }), fileUrl, gone: false }
        })
      : (status?.sent ?? []).map(({ id, fileName, note, createdAt, mime, thumbUrl: fileUrl, there }) => {
          const look = lookOf({ fileName, mime })
          return { kind, id, fileName, note, createdAt, look, fileUrl, gone: !fileUrl && !there }
        })
  return rows
    .filter(({ createdAt }) => !day || todayStr(createdAt) === day)
    .sort((a, b) => b.createdAt - a.createdAt)
}
