/*
 * Draws one picture above a bar of controls. The view from `useZoomPan` becomes the CSS transform
 * of the image, so zooming and moving leave the picture itself alone, while turning goes through
 * `rotate`. The url that `useImageRotation` answers, not `src`, feeds the image, the check for a
 * failed load and the saved copy, so these three stay in step. One line of text in the bar serves
 * both saving and turning: a note on saving comes first, then one on turning, then the hint on how
 * to use the stage.
 */
import { useRef, useState } from 'react'
import { useImageRotation } from '../images/useImageRotation'
import { stop } from '../ui/chrome/presses'
import { Button } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Empty } from '../ui/controls/Empty'
import { useZoomPan } from '../ui/stage/useZoomPan'
import { clampZoom, FITTED, isFitted } from '../ui/stage/zoom'
import { useSaveCopy } from './useSaveCopy'
import styles from './ImageStage.module.css'

type ImageStageProps = { src: string; alt?: string; initialZoom?: number; onClose: () => void }

/** A picture in large: zoomed, moved, turned and saved. Another picture gets a new stage. */
export const ImageStage = (props: ImageStageProps) => <Stage key={props.src} {...props} />

/**
 * The key in `ImageStage` is the `src`, so zoom, failure and notes begin afresh with another
 * picture and nothing here has to reset them.
 */
function Stage({ src, alt = '', initialZoom = 1, onClose }: ImageStageProps) {
  const stage = useRef<HTMLDivElement>(null)
  // The first zoom passes through the same clamp as later ones, so a caller's `initialZoom` can't
  // begin outside the range.
  const { view, setView, zoomBy } = useZoomPan(stage, {
    clamp: clampZoom,
    initial: { ...FITTED, k: clampZoom(initialZoom) },
  })
  const { imgRef, url, rotate, busy, note } = useImageRotation(src)
  const copy = useSaveCopy(url, alt)
  // Holds the url that failed, not a flag. Once the hook hands out another url the comparison no
  // longer holds, and the image shows again without a reset.
  const [broken, setBroken] = useState('')

  // The zoom factors 0.8 and 1.25 undo each other, as 1.25 × 0.8 = 1. A double click fits the
  // picture again from above 1.2, so at 1.25 it goes back, while at 1 it goes to 2.
  return (
    <div className={cx('fs-image-stage', styles.whole)} onClick={stop}>
      <div
        ref={stage}
        className={styles.stage}
        onDoubleClick={() => setView(view.k > 1.2 ? FITTED : { ...FITTED, k: 2 })}
      >
        <img
          ref={imgRef}
          src={url}
          alt={alt || '题目截图'}
          draggable={false}
          hidden={broken === url}
          onError={() => setBroken(url)}
          className={styles.picture}
          style={{ transform: `translate(${view.x}px, ${view.y}px) scale(${view.k})` }}
        />
        {broken === url && (
          <Empty
            art={null}
            title="这张图暂时打不开"
            text="可能正被别的程序占用，过一会儿会自动显示；一直不出来，就是已经被删除了。"
          />
        )}
      </div>
      <div className={styles.bar}>
        <div className={styles.group}>
          <Button
            look="plain"
            data-act="fs-zoom-out"
            title="缩小（滚轮向下）"
            aria-label="缩小"
            onClick={() => zoomBy(0.8)}
          >
            －
          </Button>
          <span className={styles.zoom}>{Math.round(view.k * 100)}%</span>
          <Button
            look="plain"
            data-act="fs-zoom-in"
            title="放大（滚轮向上）"
            aria-label="放大"
            onClick={() => zoomBy(1.25)}
          >
            ＋
          </Button>
          <Button
            look="plain"
            data-act="fs-fit"
            title="回到 1:1"
            disabled={isFitted(view)}
            onClick={() => setView(FITTED)}
          >
            1:1
          </Button>
        </div>
        <div className={styles.group}>
          <Button
            look="plain"
            data-act="fs-rot-l"
            title="左转 90°（图片本身会转，并写回文件）"
            aria-label="左转 90°"
            disabled={busy}
            onClick={() => void rotate(-1)}
          >
            ↺
          </Button>
          <Button
            look="plain"
            data-act="fs-rot-r"
            title="右转 90°（图片本身会转，并写回文件）"
            aria-label="右转 90°"
            disabled={busy}
            onClick={() => void rotate(1)}
          >
            ↻
          </Button>
        </div>
        <Button
          look="plain"
          data-act="fs-download"
          title="把这张图存到别处（会弹「另存为」让你选位置）"
          disabled={copy.saving}
          onClick={() => void copy.save()}
        >
          {copy.saving ? '保存中…' : '⬇ 下载'}
        </Button>
        <span
          role="status"
          data-act={copy.note ? 'fs-dl-note' : note ? 'fs-rot-note' : undefined}
          className={styles.note}
          title={copy.note ?? undefined}
        >
          {copy.note || note || '滚轮/双指缩放 · 拖动/单指移动 · 双击放大 · Esc 关闭'}
        </span>
        <Button look="plain" data-act="fs-close" title="关闭（Esc）" onClick={onClose}>
          ✕ 关闭
        </Button>
      </div>
    </div>
  )
}
