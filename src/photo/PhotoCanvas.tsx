import type { ReactNode } from 'react'
import type { DataAttributes } from '../ui/controls/types'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { DrawnBox } from '../ui/stage/DrawnBox'
import type { usePhotoView } from './usePhotoView'
import styles from './PhotoCanvas.module.css'

type PhotoCanvasProps = {
  photo: ReturnType<typeof usePhotoView>
  alt: string
  boxing: boolean
  /** Marks of the stage, the picture, the box and its button. */
  acts: { stage: DataAttributes; image?: DataAttributes; box: string; ask: string }
  onAsk: () => void
  onDoubleClick?: () => void
  children?: ReactNode
}

/** The photo with the box around a question. */
export function PhotoCanvas({ photo, alt, boxing, acts, onAsk, onDoubleClick, children }: PhotoCanvasProps) {
  const { stage, view, box, draw } = photo
  const { imgRef, url } = photo.rotation
  const drawn = boxing ? box : null
  return (
    <div
      ref={stage}
      {...acts.stage}
      className={cx(styles.stage, boxing && styles.boxing)}
      onPointerDown={boxing ? draw : undefined}
      onDoubleClick={boxing ? undefined : onDoubleClick}
      onContextMenu={(event) => event.preventDefault()}
    >
      <img
        {...acts.image}
        ref={imgRef}
        src={url}
        alt={alt}
        draggable={false}
        className={styles.photo}
        style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.k})` }}
      />
      {drawn && drawn.w > 0 && drawn.h > 0 && (
        <>
          <DrawnBox data-act={acts.box} box={drawn} />
          <Button
            look="main"
            size="s"
            data-act={acts.ask}
            title="把框里这块按原图分辨率裁出来，直接放进答疑的待发送图片"
            className={styles.ask}
            style={{
              right: `max(8px, min(${(1 - drawn.x - drawn.w) * 100}%, 100% - 70px))`,
              top: `min(${(drawn.y + drawn.h) * 100}% + 8px, 100% - 40px)`,
            }}
            onClick={onAsk}
          >
            提问
          </Button>
        </>
      )}
      {children}
    </div>
  )
}
