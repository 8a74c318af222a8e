/*
 * Shows a Capture in a modal dialog: the live camera with its shutter, the file picker and the
 * pile of pictures waiting to be handed in. Shots and files go into the Capture, whose store
 * brings pictures, progress and messages back into the rendering. The box drawn on the stage stays
 * here and is passed along with each shot. The pile leaves through `onDone` on submitting, while
 * closing and cancelling share one way out that asks first if there is something to lose.
 */
import { Camera, ImagePlus, Settings2 } from 'lucide-react'
import { useEffect, useRef, useState } from 'react'
import { useStore } from 'zustand'
import { afterRotateDirection } from '../../common/camera/view'
import { openSettingsAt, SETTINGS_SECTIONS } from '../window/openSettings'
import { askConfirm } from '../window/overlays'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Button } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Note } from '../ui/controls/Note'
import { single } from '../ui/controls/single'
import { DrawnBox } from '../ui/stage/DrawnBox'
import { useDrawnBox } from '../ui/stage/useDrawnBox'
import { CameraStage } from './CameraStage'
import { CameraViewfinder } from './CameraViewfinder'
import { Capture, CAPTURE_MAX_SIDE } from './Capture'
import { drawCameraFrame } from './drawCameraFrame'
import { PendingPicture } from './PendingPicture'
import { useCameraStream } from './useCameraStream'
import { useCameraView } from './useCameraView'
import styles from './CaptureDialog.module.css'

/**
 * Shared by the button and the hint for an empty pile, so that the hint names the button as it is
 * labelled.
 */
const SHOOT = '点此拍照'

/**
 * Submitting and leaving only call back. Whoever opened the dialog has to take it away, as
 * `takePhotos` does by closing its overlay in both cases.
 */
type CaptureDialogProps = {
  /** Gets the pictures in their order: names of stored files, or data URLs in the mode `data`. */
  onDone: (pictures: string[]) => void
  /** The pupil leaves without handing anything in. */
  onCancel: () => void
  /** `data` stores nothing. */
  mode?: 'save' | 'data'
  /**
   * Goes to the stage as `data-ratio` and nowhere else: neither the drawn frame nor the crop is
   * computed from it.
   */
  ratio?: 'a4' | 'free'
  startFull?: boolean
  /** Nothing on the page waits for the pictures: whoever wants to look something up first may put the dialog aside. */
  alone?: boolean
  /** The most pictures; none means no limit. */
  max?: number
  /** The beginning of its `data-act` names. */
  actPrefix?: string
  title?: string
}

/** Takes pictures with the camera or from the disk, and hands them over as one pile. */
export function CaptureDialog({
  onDone,
  onCancel,
  mode = 'save',
  ratio = 'a4',
  startFull = true,
  alone = false,
  max,
  actPrefix = 'cap',
  title = '拍照上传',
}: CaptureDialogProps) {
  // The initialiser runs once, so the pile survives every rendering. `mode` and `max` are taken
  // from the first one; a later change of these props does not reach the Capture.
  const [capture] = useState(() => new Capture(mode, max))
  // `changing` is a picture's id, not a count. Ids start at 1, so 0 can mean none and `changing >
  // 0` is enough as a test.
  const { pictures, busy, changing, message } = useStore(capture.state)
  const windowMode = useModalWindowMode(startFull ? 'full' : 'normal')
  // Minimising the dialog closes the camera, and bringing it back starts it again. The pile is not
  // touched by this, since it does not live in the stream.
  const stream = useCameraStream(true, !windowMode.isMin)
  const view = useCameraView()
  const stage = useRef<HTMLDivElement>(null)
  const picker = useRef<HTMLInputElement>(null)
  const shutter = useRef<HTMLButtonElement>(null)
  const [cropping, setCropping] = useState(true)
  const { box, setBox, draw } = useDrawnBox(stage, {
    // The same share at or below which `cropOf` ignores a box and the whole frame is kept. For a
    // width of 1000 this gives 20, and `reach` gives 40.
    least: ({ w, h }) => ({ w: 0.02 * w, h: 0.02 * h }),
    reach: ({ w, h }) => ({ w: 0.04 * w, h: 0.04 * h }),
    upright: true,
  })
  const on = stream.status === 'on'
  // Counted from the pictures of this rendering, so both buttons follow the pile at once. Without
  // `max` the limit is Infinity and this stays false.
  const full = pictures.length >= (max ?? Infinity)

  // Whoever has touched nothing yet takes photos by the space bar.
  useEffect(() => {
    // Waits for `on` because the disabled shutter cannot take the focus. Only the dialog element
    // itself matches, so a focus that has already moved to a control inside it is left there.
    if (on && document.activeElement?.matches('[role=dialog]')) shutter.current?.focus()
  }, [on])

  // An empty pile is left without a question. Otherwise `onCancel` runs only after a yes; any
  // other answer keeps the dialog and its pictures.
  async function leave() {
    const text = `待上传的 ${pictures.length} 张还没有提交，离开后要重新拍。`
    if (
      pictures.length === 0 ||
      (await askConfirm({
        title: '不要这些照片了吗？',
        text,
        okText: '不要了',
        cancelText: '继续拍',
        danger: true,
      }))
    )
      onCancel()
  }

  // Each shot gets a canvas of its own, so the picture stays fixed while it is encoded and stored,
  // whatever the video does next. The frame already has the view's rotation and mirroring; the
  // turn from `afterRotateDirection` is left to `shoot`. With cropping off, null is passed and the
  // whole frame is kept. The box is not cleared afterwards, so the next shot uses it again.
  function take() {
    const frame = document.createElement('canvas')
    if (!stream.camera.video || !drawCameraFrame(frame, stream.camera.video, view, CAPTURE_MAX_SIDE))
      capture.say('画面还没出来，稍等一下再拍')
    else void capture.shoot(frame, cropping ? box : null, afterRotateDirection(view))
  }

  // A message takes the place of the settings button until the Capture empties it, for instance
  // when a picture is removed. The rows are keyed by picture id, so deleting one does not make the
  // others mount anew and scroll.
  return (
    <ModalDialog
      title={title}
      window={windowMode}
      awaited={!alone}
      onClose={() => void leave()}
      width="xl"
      data-act={`${actPrefix}-upload-dialog`}
      bodyClass={styles.body}
      more={`待上传 ${pictures.length} 张`}
      aside={
        message ? (
          <Note tone="wrong" title={message}>
            {message}
          </Note>
        ) : (
          <Button
            look="plain"
            icon={<Settings2 />}
            data-act={`${actPrefix}-camcfg`}
            title="打开摄像头设置（选摄像头 / 镜像 / 翻转 / 旋转），改完当场生效"
            onClick={() => openSettingsAt(SETTINGS_SECTIONS.camera)}
          >
            摄像头设置
          </Button>
        )
      }
      foot={
        <>
          <Button onClick={() => void leave()}>取消</Button>
          <Button
            look="main"
            data-act={`${actPrefix}-done`}
            title={pictures.length ? '提交这几张待上传的照片 / 图片' : '先拍一张或选一张图片'}
            disabled={pictures.length === 0}
            // What is still being stored would be missing.
            busy={pictures.length > 0 && (busy || changing > 0)}
            onClick={() => onDone(capture.values)}
          >
            {`提交（${pictures.length}）`}
          </Button>
        </>
      }
    >
      <div className={styles.camera}>
        <CameraStage ref={stage} stream={stream} view={view} data-act="cap-stage" data-ratio={ratio}>
          <CameraViewfinder
            camera={stream.camera}
            cfg={view}
            actPrefix={actPrefix}
            locked={cropping}
            cropMode={cropping}
            onToggleCrop={() => {
              // Both directions clear the box, so switching the cropping on again starts with the
              // whole frame and not with an old selection.
              setCropping(!cropping)
              setBox(null)
            }}
          >
            {cropping && on && (
              <div data-act={`${actPrefix}-crop-overlay`} className={styles.overlay} onPointerDown={draw}>
                {box && box.w > 0.005 && box.h > 0.005 && <DrawnBox box={box} cuts />}
                <p className={styles.tip}>
                  {box ? '框住要留的区域，四角可微调；连拍套用同一框' : '只要一部分？拖个框；不拖就拍整张'}
                </p>
              </div>
            )}
          </CameraViewfinder>
        </CameraStage>
        <div className={styles.shutter}>
          <Button
            ref={shutter}
            size="l"
            look="main"
            icon={<Camera />}
            data-act={`${actPrefix}-take`}
            title={on ? '拍下当前这一帧' : '等摄像头就绪就能拍'}
            disabled={!on || full}
            busy={busy}
            onClick={single(() => void take())}
          >
            {busy ? '保存中…' : SHOOT}
          </Button>
          <Button
            size="l"
            icon={<ImagePlus />}
            data-act={`${actPrefix}-local`}
            title="从电脑里选一张或多张图片，一起放进待上传"
            disabled={busy || full}
            onClick={() => picker.current?.click()}
          >
            本地图片
          </Button>
          <input
            ref={picker}
            type="file"
            accept="image/*"
            multiple
            hidden
            data-act={`${actPrefix}-local-input`}
            onChange={({ target }) => {
              // The list is copied into an array before the input is emptied below. Without files
              // the array is empty, and `addFiles` returns without touching the message.
              void capture.addFiles([...(target.files ?? [])])
              // The same files can be chosen again.
              target.value = ''
            }}
          />
        </div>
      </div>
      <section className={styles.pile}>
        <h3>{`待上传（${pictures.length}）`}</h3>
        {pictures.length === 0 ? (
          <Empty
            art={null}
            title="还没有照片"
            text={`把作业放到镜头下，点「${SHOOT}」；也可以选电脑里的图片。`}
          />
        ) : (
          <ol className={styles.pictures}>
            {pictures.map((picture, index) => (
              <PendingPicture
                key={picture.id}
                capture={capture}
                picture={picture}
                index={index}
                actPrefix={actPrefix}
                changing={changing > 0}
              />
            ))}
          </ol>
        )}
      </section>
    </ModalDialog>
  )
}
