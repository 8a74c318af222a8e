/*
 * One row of the pile: a thumbnail that opens the viewer, and the tools to turn, edit or delete
 * the picture. It keeps no version of its own; changes go to the Capture, and the new value comes
 * back through `picture`.
 */
import { useEffect, useRef } from 'react'
import { openOverlay } from '../window/overlays'
import { smallUrl, useImageUrl } from '../images/references'
import { PhotoEditorDialog } from '../photo/PhotoEditorDialog'
import { IconButton } from '../ui/controls/Button'
import { single } from '../ui/controls/single'
import { openViewer } from '../viewer/open'
import type { Capture, Pending } from './Capture'
import styles from './CaptureDialog.module.css'

type PendingPictureProps = {
  capture: Capture
  picture: Pending
  /**
   * The place in the pile, which shifts when an earlier picture is deleted. It serves for labels
   * and `data-act` names; changes go by the picture's id.
   */
  index: number
  actPrefix: string
  /** A version of some picture is being stored. */
  changing: boolean
}

export function PendingPicture({ capture, picture, index, actPrefix, changing }: PendingPictureProps) {
  const src = useImageUrl(picture.value)
  const name = `第 ${index + 1} 张`
  // Scrolled to on mounting only. A turned or edited picture keeps its id and thus its row, so the
  // pile does not jump.
  const row = useRef<HTMLLIElement>(null)
  // The latest picture is the one to be checked.
  useEffect(() => void row.current?.scrollIntoView?.({ block: 'nearest' }), [])

  // The editor gets the image and number as they are at the click. Its result is stored under the
  // id, so it finds its picture even if the order has changed.
  function edit() {
    const close = openOverlay(PhotoEditorDialog, {
      imgSrc: src,
      shotNo: index + 1,
      actPrefix,
      // `close` is assigned only once `openOverlay` has returned, so it is read inside a function
      // and not passed directly.
      onCancel: () => close(),
      onConfirm: (dataUrl) => {
        close()
        void capture.edited(picture.id, dataUrl)
      },
    })
  }

  // Deleting stays possible while a version is being stored, because `#replace` finds no such id
  // afterwards and adds nothing.
  return (
    <li ref={row} className={styles.picture}>
      <button
        type="button"
        title="点击放大查看"
        className={styles.thumb}
        onClick={() => openViewer({ kind: 'image', src, alt: '照片' })}
      >
        <img src={smallUrl(src)} alt={name} draggable={false} />
      </button>
      <div className={styles.tools}>
        <span>{name}</span>
        <IconButton
          size="s"
          data-act={`${actPrefix}-rotl-${index}`}
          label="左转 90°（存下来就是转过的）"
          disabled={changing}
          onClick={() => void capture.turn(picture, -1)}
        >
          ↺
        </IconButton>
        <IconButton
          size="s"
          data-act={`${actPrefix}-rotr-${index}`}
          label="右转 90°（存下来就是转过的）"
          disabled={changing}
          onClick={() => void capture.turn(picture, 1)}
        >
          ↻
        </IconButton>
        <IconButton
          size="s"
          data-act={`${actPrefix}-edit-${index}`}
          label="编辑这张（裁剪 / 遮盖 / 涂刷）"
          disabled={changing}
          onClick={edit}
        >
          编
        </IconButton>
        <IconButton
          size="s"
          data-act={`${actPrefix}-del-${index}`}
          label="删掉这张"
          onClick={single(() => capture.remove(picture.id))}
        >
          ✕
        </IconButton>
      </div>
    </li>
  )
}
