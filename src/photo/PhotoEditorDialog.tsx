/*
 * Lets the user crop a photo, blank out areas and paint over marks, then hands the result to
 * `onConfirm` as a data URL. Everything waits for the photo to load, because its own size is what
 * turns screen positions into photo pixels. Areas and strokes go into one undo history in photo
 * pixels, and a canvas over the photo is repainted from that history. The crop is a single box
 * kept outside the history. Saving applies covers and crop to the source picture, not to what the
 * screen shows.
 */
import { Redo2, Undo2 } from 'lucide-react'
import {
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useRef,
  useState,
  type CSSProperties,
  type PointerEvent,
} from 'react'
import { askConfirm } from '../window/overlays'
import { plainMessage } from '../bridge'
import { editPicture } from '../images/editPicture'
import { compressSteps } from '../images/encode'
import { paintCovers } from '../images/pixels'
import { useImageUrl } from '../images/references'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { Button, IconButton } from '../ui/controls/Button'
import { Empty } from '../ui/controls/Empty'
import { Problem } from '../ui/controls/Note'
import { Segmented } from '../ui/controls/Segmented'
import { Slider } from '../ui/controls/Slider'
import { Busy } from '../ui/controls/Spinner'
import type { Size } from '../ui/floating/panelRect'
import { followPointer } from '../ui/layers/followPointer'
import { DrawnBox } from '../ui/stage/DrawnBox'
import { useDrawnBox } from '../ui/stage/useDrawnBox'
import type { Point } from '../ui/stage/zoom'
import { pixelBox } from './cutOut'
import { addEdit, canUndo, NO_EDITS, redo, undo } from './edits'
import styles from './PhotoEditorDialog.module.css'

/**
 * Shared by the button and the message that tells the user to press it, so the two can't drift
 * apart.
 */
const CANCEL = '取消'

type PhotoEditorDialogProps = {
  /** A data URL, or the address or name of a stored picture. */
  imgSrc: string
  /** The picture's number as the pupil counts. */
  shotNo: number
  /** The beginning of its `data-act` names. */
  actPrefix: string
  /** Gets the edited picture as JPEG data URL; storing it is the caller's business. */
  onConfirm: (dataUrl: string) => void
  /**
   * The cancel and close buttons call this directly; Escape and a click beside the dialog go
   * through `slip` first.
   */
  onCancel: () => void
}

type Tool = 'crop' | 'mask' | 'brush'

const EDITOR_TOOL_HINTS: Record<Tool, string> = {
  crop: '拖框框住要留的区域，四角可微调；框外部分确认时会被裁掉',
  mask: '拖框遮盖：松手后该区域变空白；可拖多块',
  brush: '按住拖动涂白；松手收笔。上方调笔刷粗细',
}

const SAVED_SIDE = 4096
/** In characters of the data URL. */
const SAVED_LIMIT = 6 * 1024 * 1024
/** What is painted is shown no finer than a screen can; the photo itself gets it at its full size. */
const SHOWN_SIDE = 2048

/** Cuts a photo, covers parts of it or paints over marks. */
export function PhotoEditorDialog({
  imgSrc,
  shotNo,
  actPrefix,
  onConfirm,
  onCancel,
}: PhotoEditorDialogProps) {
  // Only for showing the photo; `save` hands `imgSrc` itself to `editPicture`.
  const url = useImageUrl(imgSrc)
  /** The photo's own size, once it has loaded. */
  const [size, setSize] = useState<Size | null>(null)
  // Shown in place of the loading sign. A later load with a proper size clears it again.
  const [unreadable, setUnreadable] = useState('')
  const [problem, setProblem] = useState('')
  const [saving, setSaving] = useState(false)
  const [tool, setTool] = useState<Tool>('crop')
  // In photo pixels, like the points of a stroke: on a photo shown at a quarter of its size, 28
  // looks 7 pixels wide.
  const [brush, setBrush] = useState(28)
  const [edits, setEdits] = useState(NO_EDITS)
  const stage = useRef<HTMLDivElement>(null)
  const paint = useRef<HTMLCanvasElement>(null)

  // Turns a length in photo pixels into a square on the screen. With a photo 4000 wide shown 1000
  // wide, 8 becomes 2. Before the photo has loaded, the 1 stands in for the unknown width.
  const atLeast = (pixels: number) => (shown: Size) => {
    const side = (pixels * shown.w) / (size?.w ?? 1)
    return { w: side, h: side }
  }
  const crop = useDrawnBox(stage, { least: atLeast(8) })
  const mask = useDrawnBox(stage, {
    least: atLeast(4),
    onDrawn: (box) => {
      // The box is only a means here: once drawn it goes away and lives on as a cover in the
      // history, while the crop box stays until it is replaced or cleared.
      mask.setBox(null)
      if (size) setEdits((now) => addEdit(now, { kind: 'area', ...pixelBox(box, size) }))
    },
  })

  // A photo of 4000 by 3000 gives 0.512 and a canvas of 2048 by 1536; a smaller photo stays at 1
  // and is never enlarged.
  const fit = size ? Math.min(1, SHOWN_SIDE / Math.max(size.w, size.h)) : 1
  // Undo and redo only change the list; this paints all that is left of it anew, before the
  // browser shows the frame.
  useLayoutEffect(() => {
    const context = paint.current?.getContext('2d')
    if (!context) return
    // The scale of the last run is still set. Without this reset the scales would multiply, and
    // `clearRect` would not count in canvas pixels.
    context.setTransform(1, 0, 0, 1, 0, 0)
    context.clearRect(0, 0, context.canvas.width, context.canvas.height)
    // Stays in force after the effect, and `stroke` relies on it to paint in photo pixels straight
    // away.
    context.scale(fit, fit)
    paintCovers(context, edits.done)
  }, [edits.done, fit])

  function stroke(press: PointerEvent<Element>) {
    const area = stage.current?.getBoundingClientRect()
    const context = paint.current?.getContext('2d')
    // A stage without width would make the scale below infinite; other buttons and further fingers
    // don't paint.
    if (!size || !area?.width || !context || press.button !== 0 || !press.isPrimary) return
    // Photo pixels for each screen pixel: 4000 over 1000 gives 4, so a press 50 pixels from the
    // left edge lands at 200.
    const scale = size.w / area.width
    const at = ({ clientX, clientY }: { clientX: number; clientY: number }): Point => ({
      x: (clientX - area.left) * scale,
      y: (clientY - area.top) * scale,
    })
    // The same array grows through the whole drag and becomes the stroke in the history at the
    // end.
    const points = [at(press)]
    // Paints only the newest piece, between the last two points, so a long stroke doesn't get
    // slower with each move. At the press there is just one point.
    const draw = () => paintCovers(context, [{ kind: 'stroke', width: brush, points: points.slice(-2) }])
    draw()
    // Moves paint on the canvas without touching the state. Letting go adds the whole stroke as
    // one edit, so one undo removes it, and the effect above then repaints from the list.
    followPointer(
      press,
      (_dx, _dy, event) => {
        points.push(at(event))
        draw()
      },
      () => setEdits((now) => addEdit(now, { kind: 'stroke', width: brush, points })),
    )
  }

  const back = () => {
    // The buttons are not the only way in: Ctrl+Z also comes here while saving or with nothing to
    // undo.
    if (saving || !canUndo(edits)) return
    setEdits(undo(edits))
    // The crop box is not part of the history, so redo doesn't bring it back.
    crop.setBox(null)
  }
  const forth = () => {
    if (!saving) setEdits(redo(edits))
  }
  // Reads the current edits and `saving` on each press, although the listener is added only once.
  const key = useEffectEvent((event: KeyboardEvent) => {
    // With Shift held the key arrives as "Z", hence the lower case.
    if (!(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'z') return
    // Comes before the check for something to undo, so the browser's own undo never steps in.
    event.preventDefault()
    event.stopPropagation()
    if (event.shiftKey) forth()
    else back()
  })
  useEffect(() => {
    const listen = (event: KeyboardEvent) => key(event)
    // Listens in the capture phase, so that stopping the event here keeps it from handlers further
    // down the page.
    window.addEventListener('keydown', listen, true)
    return () => window.removeEventListener('keydown', listen, true)
  }, [])

  async function save() {
    if (saving || !size) return
    setSaving(true)
    setProblem('')
    try {
      const cut = crop.box && pixelBox(crop.box, size)
      // Covers and crop are both in pixels of the uncropped photo. A crop of 2 pixels or less
      // either way counts as a slip: 2 by 500 saves the whole picture, 3 by 3 is cut.
      const edited = await editPicture(imgSrc, {
        covers: edits.done,
        crop: cut && cut.w > 2 && cut.h > 2 ? cut : undefined,
        steps: compressSteps(SAVED_SIDE, 0.9),
        limit: SAVED_LIMIT,
      })
      onConfirm(edited)
    } catch (error) {
      // The edits are left as they were, so pressing save again repeats the same work.
      setProblem(`保存失败：${plainMessage(error)}，再试一次`)
    }
    setSaving(false)
  }

  /** A slip beside the dialog must not cost the work. */
  async function slip() {
    const question = {
      title: '不保存就离开吗？',
      text: '这张照片上的修改还没有保存。',
      okText: '不保存',
      cancelText: '继续编辑',
    }
    // Asks only when there is something to lose. A crop box counts, covers that were all undone
    // don't.
    if ((!crop.box && edits.done.length === 0) || (await askConfirm(question))) onCancel()
  }

  // Each tool has its own way to take a press; the layer over the photo gets the chosen one, and
  // none while saving.
  const press = { crop: crop.draw, mask: mask.draw, brush: stroke }[tool]
  return (
    <ModalDialog
      title={`编辑照片 · 第 ${shotNo} 张`}
      width="xl"
      onClose={onCancel}
      saving={saving}
      onEscape={() => void slip()}
      onMask={() => void slip()}
      closeButton={{ 'data-act': `${actPrefix}-pe-close`, title: '关闭（不保存）' }}
      bodyClass={styles.body}
      aside={
        problem ? (
          <Problem className={styles.hint}>{problem}</Problem>
        ) : (
          <p className={styles.hint}>{EDITOR_TOOL_HINTS[tool]}</p>
        )
      }
      foot={
        <>
          <Button data-act={`${actPrefix}-pe-cancel`} onClick={onCancel}>
            {CANCEL}
          </Button>
          <Button
            look="main"
            data-act={`${actPrefix}-pe-ok`}
            disabled={!size}
            busy={saving}
            onClick={() => void save()}
          >
            {saving ? '保存中…' : '确认保存'}
          </Button>
        </>
      }
    >
      <div className={styles.tools}>
        <Segmented
          label="工具"
          value={tool}
          onValue={setTool}
          choices={[
            {
              value: 'crop',
              label: '裁剪',
              'data-act': `${actPrefix}-pe-crop`,
            },
            {
              value: 'mask',
              label: '遮盖',
              'data-act': `${actPrefix}-pe-mask`,
            },
            {
              value: 'brush',
              label: '涂刷',
              'data-act': `${actPrefix}-pe-brush`,
            },
          ]}
        />
        <IconButton
          data-act={`${actPrefix}-pe-undo`}
          label="撤销"
          title="撤销（Ctrl+Z）"
          disabled={!canUndo(edits)}
          onClick={back}
        >
          <Undo2 />
        </IconButton>
        <IconButton
          data-act={`${actPrefix}-pe-redo`}
          label="重做"
          title="重做（Ctrl+Shift+Z）"
          disabled={edits.undone.length === 0}
          onClick={forth}
        >
          <Redo2 />
        </IconButton>
        {tool === 'brush' && (
          <div className={styles.brush}>
            <span>笔刷</span>
            <Slider aria-label="笔刷" min={8} max={80} value={brush} onValue={setBrush} shown={brush} />
          </div>
        )}
      </div>
      <div className={styles.room}>
        {unreadable ? (
          <Empty art={null} title={unreadable} text={`点「${CANCEL}」回去，照片还是原来的样子。`} />
        ) : (
          !size && <Busy className={styles.wait}>加载中…</Busy>
        )}
        <div
          ref={stage}
          hidden={!size}
          className={styles.stage}
          style={{ '--ratio': size ? size.w / size.h : 1 } as CSSProperties}
        >
          <img
            src={url}
            alt=""
            draggable={false}
            onLoad={({ currentTarget: { naturalWidth: w, naturalHeight: h } }) => {
              // A picture can load and still report no size, and without one no position could be
              // converted.
              if (w && h) {
                setSize({ w, h })
                setUnreadable('')
              } else setUnreadable('这张照片读不出尺寸，没法编辑')
            }}
            onError={() => setUnreadable('照片还没有打开，过一会儿会自动再试')}
          />
          {size && (
            <>
              <canvas ref={paint} width={Math.round(size.w * fit)} height={Math.round(size.h * fit)} />
              <div
                data-act={`${actPrefix}-pe-overlay`}
                className={tool === 'brush' ? styles.cross : styles.layer}
                onPointerDown={saving ? undefined : press}
              />
              {tool === 'crop' && crop.box && crop.box.w > 0 && crop.box.h > 0 && (
                <DrawnBox box={crop.box} cuts />
              )}
              {mask.box && <DrawnBox box={mask.box} blanks />}
            </>
          )}
        </div>
      </div>
    </ModalDialog>
  )
}
