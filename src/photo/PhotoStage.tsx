/*
 * Shows a list of photos one at a time, with paging, zoom, turning and, if the host wants it, a
 * box to cut out a question. The place in the list is stored together with the names it was
 * counted in, so the component itself notices when it gets other photos and begins anew. The
 * toolbar and the canvas share one `usePhotoView` result. A cut picture goes to the host through
 * `cropSolve`, and an empty list leaves only a message.
 */
import { useState } from 'react'
import { storedImageName } from '../images/references'
import { Button, IconButton } from '../ui/controls/Button'
import { cx } from '../ui/controls/cx'
import { Empty } from '../ui/controls/Empty'
import { isFitted, FITTED } from '../ui/stage/zoom'
import { PhotoCanvas } from './PhotoCanvas'
import { BoxToggle, PhotoPaging, PhotoTurning } from './PhotoTools'
import tools from './PhotoTools.module.css'
import { usePhotoView } from './usePhotoView'
import styles from './PhotoStage.module.css'

/**
 * Without `alt` each view falls back to a label of its own.
 */
export type PhotoStageItem = { src: string; alt?: string }

type PhotoStageProps = {
  photos: readonly PhotoStageItem[]
  /** The stored photo that is shown first, if it is among them. */
  first?: string
  /** The beginning of its `data-act` names. */
  actPrefix?: string
  /** Offers to cut a question out of the photo; it comes as data URL. */
  cropSolve?: { onSolve: (dataUrl: string) => void }
}

/**
 * Below 1, so unlike in the floating window a photo can be made smaller than fitted.
 */
const STAGE_ZOOM_MIN = 0.3
const STAGE_ZOOM_MAX = 6
const STAGE_PAN_SLOP_PX = 3

const clampStageZoom = (k: number): number => Math.min(STAGE_ZOOM_MAX, Math.max(STAGE_ZOOM_MIN, k))

/** Photos beside what is said about them, one at a time. */
export function PhotoStage({ photos, first, actPrefix = 'wm-stage', cropSolve }: PhotoStageProps) {
  // Turned photos get new addresses, but are the same photos.
  const names = photos.map(({ src }) => storedImageName(src) ?? src)
  const list = names.join('\n')
  // Compared with the stored names, so it must be a name and not an address. One that isn't in the
  // list gives -1 and becomes 0.
  const begin = first ? Math.max(names.indexOf(first), 0) : 0
  const [at, setAt] = useState({ list, index: begin })
  const [cropping, setCropping] = useState(false)
  // A place counted in another list is dropped in this very render, before the state below has
  // caught up.
  const index = at.list === list ? at.index : begin
  // Undefined when the list is empty; the hook still has to run then, hence the fallback address.
  const photo = photos[index]
  // If the host withdraws `cropSolve`, boxing ends even though the switch is still on.
  const boxing = cropping && !!cropSolve
  const shown = usePhotoView(photo?.src ?? '', { clamp: clampStageZoom, slop: STAGE_PAN_SLOP_PX, boxing })
  const { view, setView, zoomBy, rotation } = shown
  // Setting state while rendering makes React render again at once, before children see the old
  // place. It can't loop, because the new state holds the new list and the condition is then
  // false.
  if (at.list !== list) {
    setAt({ list, index: begin })
    shown.reset()
  }

  const act = (name: string) => `${actPrefix}-${name}`
  // A box that gives no picture is passed over, and the empty handler keeps a failed cut from
  // becoming an unhandled rejection.
  const ask = () =>
    void shown.cut().then(
      (dataUrl) => dataUrl && cropSolve?.onSolve(dataUrl),
      () => {},
    )

  // The wrap and its count are there even without photos; the bar and the canvas need one.
  return (
    <div data-act={act('wrap')} data-count={photos.length} className={styles.wrap}>
      {photo ? (
        <>
          <div data-act={act('bar')} className={tools.bar}>
            <PhotoPaging
              prefix={actPrefix}
              counter="idx"
              hint={`作答照片第 ${index + 1} 张，共 ${photos.length} 张`}
              index={index}
              count={photos.length}
              onValue={(next) => {
                // Stored with the current list, or the next render would take the place for an
                // outdated one.
                setAt({ list, index: next })
                shown.reset()
              }}
            />
            <div className={tools.group}>
              <IconButton
                size="s"
                data-act={act('out')}
                label="缩小"
                title="缩小（滚轮向下）"
                onClick={() => zoomBy(0.8)}
              >
                －
              </IconButton>
              <span data-act={act('zoom')} className={cx(tools.number, styles.spare)}>
                {`${Math.round(view.k * 100)}%`}
              </span>
              <IconButton
                size="s"
                data-act={act('in')}
                label="放大"
                title="放大（滚轮向上）"
                onClick={() => zoomBy(1.25)}
              >
                ＋
              </IconButton>
              <Button
                look="plain"
                size="s"
                data-act={act('reset')}
                className={styles.spare}
                title="回到原始大小（1:1）"
                disabled={isFitted(view)}
                onClick={() => setView(FITTED)}
              >
                1:1
              </Button>
            </div>
            <PhotoTurning prefix={actPrefix} busy={rotation.busy} rotate={rotation.rotate} />
            {cropSolve && (
              <BoxToggle
                on={cropping}
                act={act('crop-toggle')}
                className={styles.toggle}
                onValue={(on) => {
                  // A box drawn earlier must not reappear when the switch is turned on again.
                  setCropping(on)
                  shown.setBox(null)
                }}
              />
            )}
            {rotation.note && (
              <span role="status" data-act={act('rot-note')} className={tools.note}>
                {rotation.note}
              </span>
            )}
          </div>
          <PhotoCanvas
            photo={shown}
            alt={photo.alt || `作答第 ${index + 1} 张`}
            boxing={boxing}
            acts={{
              stage: {
                'data-act': act('stage'),
                'data-empty': '0',
                'data-idx': index,
                'data-crop': boxing ? '1' : '0',
              },
              layer: { 'data-act': act('col'), 'data-k': view.k.toFixed(2) },
              image: { 'data-act': act('img'), 'data-idx': index },
              box: act('crop-rect'),
              ask: act('crop-solve'),
            }}
            askTitle="把框的这一块按原图分辨率裁出来，直接放进答疑的待发送图片"
            onAsk={ask}
          />
        </>
      ) : (
        <div data-act={act('stage')} data-empty="1" data-crop="0">
          <Empty art={null} data-act={act('empty')} title="这份作业没有留下作答照片。" />
        </div>
      )}
    </div>
  )
}
