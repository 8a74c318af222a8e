/*
 * Draws one file with its thumbnail, name, time, note and three buttons, and leaves the work to
 * the actions it is given. What a row offers depends on two things: a file that has gone disables
 * all three buttons, and one of another kind can't be printed but can still be opened and
 * downloaded. The button titles explain the same cases.
 */
import { BUTTONS } from '../../common/names'
import { Download, Eye, Printer } from 'lucide-react'
import { useEffect, useState } from 'react'
import { shortDateTime } from '../../common/time/labels'
import { smallUrl } from '../images/references'
import { Button } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import type { ParentFileRow } from './files'
import styles from './FileRow.module.css'

/**
 * The three buttons call these through single, while the thumbnail calls preview directly.
 */
export interface FileActions {
  preview: (row: ParentFileRow) => void
  download: (row: ParentFileRow) => void
  print: (row: ParentFileRow) => void
}

type FileRowProps = {
  row: ParentFileRow
  actions: FileActions
  /** Its pages are being prepared for the printer. */
  printing: boolean
}

/**
 * That the file has gone is asked first, as it outweighs the kind: a PDF that was cleaned up gets
 * the title about the missing source, not the one about enlarging.
 */
const titlesOf = ({ gone, look }: ParentFileRow) => {
  const own = look !== 'other'
  const without = (what: string) => `源文件已被清理，${what}不了`
  return {
    preview: gone ? without('预览') : own ? '站内放大查看' : '用系统默认程序打开',
    download: gone ? without('下载') : '另存为：复制一份到你想放的位置',
    print: gone
      ? without('打印')
      : own
        ? '打印（只打这一份文件）'
        : '这个类型的文件不支持直接打印，先下载再打印',
  }
}

/** A file with its three buttons; printing what the parents sent is what they mostly sent it for. */
export function FileRow({ row, actions, printing }: FileRowProps) {
  const { kind, fileName, note, createdAt, gone, look } = row
  const titles = titlesOf(row)
  return (
    <div role="listitem" data-act="fs-row" data-kind={kind} className={styles.row}>
      <Thumb row={row} onOpen={() => actions.preview(row)} />
      <div className={styles.file}>
        <div title={fileName} className={styles.name}>
          {fileName}
        </div>
        <div className={styles.time}>{shortDateTime(createdAt)}</div>
      </div>
      <div data-act="fs-note" title={note || undefined} className={styles.note}>
        {note || '—'}
      </div>
      <div className={styles.buttons}>
        <Button
          look="plain"
          icon={<Eye aria-hidden />}
          data-act="fs-preview"
          disabled={gone}
          title={titles.preview}
          onClick={single(() => actions.preview(row))}
        >
          预览
        </Button>
        <Button
          look="plain"
          icon={<Download aria-hidden />}
          data-act="fs-download"
          disabled={gone}
          title={titles.download}
          onClick={single(() => actions.download(row))}
        >
          {BUTTONS.download}
        </Button>
        <Button
          look={kind === 'inbox' ? 'quiet' : 'plain'}
          icon={<Printer aria-hidden />}
          data-act="fs-print"
          disabled={gone || look === 'other'}
          busy={printing}
          title={titles.print}
          onClick={single(() => actions.print(row))}
        >
          打印
        </Button>
      </div>
    </div>
  )
}

/**
 * How long a thumbnail that failed stays a badge before it is tried again.
 */
const AGAIN_MS = 30_000

/**
 * Images with an address get a clickable preview, everything else a plain badge that can't be
 * pressed.
 */
function Thumb({ row, onOpen }: { row: ParentFileRow; onOpen: () => void }) {
  const { look, fileUrl } = row
  const [broken, setBroken] = useState(false)
  // Leaving the broken state mounts the image anew, which loads it again. If that fails too,
  // onError sets the state once more and the next wait begins, so the tries go on for as long as
  // the row is shown.
  useEffect(() => {
    // Its file may only be busy.
    const timer = broken ? setTimeout(() => setBroken(false), AGAIN_MS) : undefined
    // Without this, the timer would outlive a row that was paged away. Clearing undefined does
    // nothing.
    return () => clearTimeout(timer)
  }, [broken])
  // An image that failed falls through to the general label, as only PDFs have their own.
  if (look !== 'image' || !fileUrl || broken)
    return <span className={styles.badge}>{look === 'pdf' ? 'PDF' : '文件'}</span>
  return (
    <button type="button" data-act="fs-thumb" title="点开放大查看" className={styles.thumb} onClick={onOpen}>
      <img src={smallUrl(fileUrl)} alt="" loading="lazy" onError={() => setBroken(true)} />
    </button>
  )
}
