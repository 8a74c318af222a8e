/*
 * Draws one photo on a stage and passes pointer presses on to whoever holds its view. Position,
 * zoom and box come in through `photo`, so the host's toolbar and this canvas work on the same
 * state; only the address of a picture that failed to load is kept here. A press starts a box
 * while `boxing` is on, and a box with some area brings up the button that calls `onAsk`.
 */
import { useState } from 'react'
import type { DataAttributes } from '../ui/controls/types'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Empty } from '../ui/controls/Empty'
import { DrawnBox } from '../ui/stage/DrawnBox'
import type { usePhotoView } from './usePhotoView'
import styles from './PhotoCanvas.module.css'

type PhotoCanvasProps = {
  photo: ReturnType<typeof usePhotoView>
  alt: string
  /**
   * While on, a press draws and a double click does nothing; while off, it is the other way round.
   */
  boxing: boolean
  /** Marks of the stage, what is moved on it, the picture, the box and its button. */
  acts: { stage: DataAttributes; layer?: DataAttributes; image?: DataAttributes; box: string; ask: string }
  askTitle: string
  onAsk: () => void
  onDoubleClick?: () => void
}

/** The photo with the box around a question. */
export function PhotoCanvas({ photo, alt, boxing, acts, askTitle, onAsk, onDoubleClick }: PhotoCanvasProps) {
  const { stage, view, box, draw } = photo
  const { imgRef, url } = photo.rotation
  // The box may still be set in the shared state after boxing ends, but it is no longer shown.
  const drawn = boxing ? box : null
  // Holds the failed address instead of a flag, so a new address after paging or turning gets its
  // own try.
  const [broken, setBroken] = useState('')
  // The box is in parts of the stage. With x 0.2 and w 0.3 the ask button gets right: 50%, flush
  // with the box's right edge; the min and max keep it on the stage when the box touches a border.
  return (
    <div
      ref={stage}
      {...acts.stage}
      className={cx(styles.stage, boxing && styles.boxing)}
      onPointerDown={boxing ? draw : undefined}
      onDoubleClick={boxing ? undefined : onDoubleClick}
      onContextMenu={(event) => event.preventDefault()}
    >
      <div
        {...acts.layer}
        className={styles.layer}
        style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.k})` }}
      >
        <img
          {...acts.image}
          ref={imgRef}
          src={url}
          alt={alt}
          draggable={false}
          hidden={broken === url}
          onError={() => setBroken(url)}
          className={styles.photo}
        />
      </div>
      {broken === url && (
        <Empty
          art={null}
          className={styles.broken}
          title="这张照片暂时打不开"
          text="可能正被别的程序占用，过一会儿会自动显示。一直不出来，就重新拍一张，或者从电脑里再选一次。"
        />
      )}
      {drawn && drawn.w > 0 && drawn.h > 0 && (
        <>
          <DrawnBox data-act={acts.box} box={drawn} />
          <Button
            look="main"
            size="s"
            data-act={acts.ask}
            title={askTitle}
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
    </div>
  )
}
