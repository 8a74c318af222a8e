/*
 * Fills the window with the camera picture at the left and the coach's chat at the right. Desk
 * lets the pupil draw a box on the picture, cuts it out as a data URL and hands it up;
 * WorkAlongStage keeps the latest cut and passes it to the chat drawer as the injected image.
 * Collapsing only hides the stage, while stopping goes to the companion and ends the session.
 * Since CompanionLayer unmounts a hidden stage, the split width and the last cut start afresh when
 * it is reopened.
 */
import { ChevronDown, Scissors } from 'lucide-react'
import { useRef, useState } from 'react'
import { useStore } from 'zustand'
import type { Assignment } from '../../common/records/assignment'
import { PageQaDrawer } from '../ask/PageQaDrawer'
import { titleOrHeading } from '../assignment/display'
import { CameraStage } from '../camera/CameraStage'
import { CameraViewfinder } from '../camera/CameraViewfinder'
import { useCameraView } from '../camera/useCameraView'
import { Overlay } from '../ui/chrome/Overlay'
import { StageHead } from '../ui/chrome/StageHead'
import { Button } from '../ui/controls/Button'
import { SplitPane } from '../ui/controls/SplitPane'
import { DrawnBox } from '../ui/stage/DrawnBox'
import { useDrawnBox } from '../ui/stage/useDrawnBox'
import { useFullScreen } from '../window/fullScreen'
import { cutScreenshot } from './cutScreenshot'
import { companionModeLabel, STOP_WORK } from './modes'
import { showStage } from './session'
import { useCoachTalk } from './talk'
import { companion } from './watch'
import styles from './WorkAlongStage.module.css'

const WORK_ALONG_MIN_BOX = 18
const WORK_ALONG_MIN_PANE = 340
const MIN_CHAT = 350
/**
 * The split works in percent while the minimum widths are in pixels. In a window 1000 wide the
 * left side may go from 34 to 65. At 500 the chat's minimum would leave it 30, below its own
 * minimum of 68, so Math.max lifts the upper limit to 68 and the range never turns upside down.
 */
const percentOfWindow = (px: number) => (px / window.innerWidth) * 100

const nothing = () => {}
/**
 * Escape and the collapse button share this; the session keeps running and StartCard then offers
 * the way back.
 */
const collapse = () => showStage(false)

/**
 * The nonce rises with each cut, 1, 2 and so on, so that two cuts with identical data can still be
 * told apart.
 */
type Picture = { dataUrl: string; nonce: number }

/** The desk under the camera at the left, the coach at the right: whatever the pupil boxes in can be asked about. */
export function WorkAlongStage({ assignment }: { assignment: Assignment }) {
  const [width, setWidth] = useState(54)
  const [picture, setPicture] = useState<Picture>()
  const talk = useCoachTalk()
  useFullScreen()
  const title = titleOrHeading(assignment)
  return (
    <Overlay
      level="modal"
      whole
      onEscape={collapse}
      onMask={nothing}
      data-act="wb-stage"
      data-mode={assignment.companion?.mode}
      aria-label={title}
    >
      <StageHead title={title} data-act="wb-title">
        <span data-act="wb-mode" className={styles.mode}>
          {companionModeLabel('coach', assignment.type)} · 随时开口或打字提问
        </span>
        <Button
          look="plain"
          icon={<ChevronDown />}
          data-act="wb-collapse"
          title={`先回到作业页看看，陪伴继续（在「${STOP_WORK}」旁边能再打开）`}
          onClick={collapse}
        >
          收起
        </Button>
        <Button look="main" data-act="wb-stop" onClick={() => companion.stop()}>
          结束做作业
        </Button>
      </StageHead>
      <SplitPane
        value={width}
        onValue={setWidth}
        min={percentOfWindow(WORK_ALONG_MIN_PANE)}
        max={Math.max(percentOfWindow(WORK_ALONG_MIN_PANE), 100 - percentOfWindow(MIN_CHAT))}
        grip={{ 'data-act': 'wb-split', title: '拖动调整画面宽度' }}
        className={styles.split}
        side={
          <Desk onPicture={(dataUrl) => setPicture((last) => ({ dataUrl, nonce: (last?.nonce ?? 0) + 1 }))} />
        }
      >
        <div data-act="wb-chat" className={styles.chat}>
          <PageQaDrawer {...talk} block="companion" injectedImage={picture} />
        </div>
      </SplitPane>
    </Overlay>
  )
}

const SHOOT = '截图 ✓'
const HINT = `在画面上划一块（题目 / 答案），点「${SHOOT}」交给右边对话窗。滚轮或「＋」能放大画面，放大后按住右键（或双指）拖动看别的位置`

function Desk({ onPicture }: { onPicture: (dataUrl: string) => void }) {
  const { camera } = companion
  const view = useCameraView()
  const state = useStore(camera.state)
  const layer = useRef<HTMLDivElement>(null)
  const canvas = useRef<HTMLCanvasElement>(null)
  // The box is held in fractions of the layer, which is why the button's place multiplies by 100:
  // x 0.25 and w 0.5 put it at 75%. The max and min there keep it at least 110px from the left and
  // 40px above the bottom, so a box at the edge doesn't push it out of reach.
  const { box, setBox, draw } = useDrawnBox(layer, {
    least: () => ({ w: WORK_ALONG_MIN_BOX, h: WORK_ALONG_MIN_BOX }),
  })
  const shoot = async () => {
    if (!box || !canvas.current) return
    // Clearing the box first takes the button away while the cut is made, so one box isn't sent
    // twice. The cut still gets its coordinates, because box here is the value from this render.
    setBox(null)
    // A frame that can't be encoded gives no picture; the pupil draws once more.
    const dataUrl = await cutScreenshot(canvas.current, box).catch(() => undefined)
    if (dataUrl) onPicture(dataUrl)
  }
  // The camera's trouble is told in this line, so CameraStage below is given an empty error in
  // place of the one in state. An error without a text falls back to a general sentence.
  const hint =
    state.status === 'error'
      ? state.error || '摄像头没打开：问答照常，只是没法划区截图'
      : state.status === 'starting'
        ? '正在打开摄像头…'
        : HINT
  return (
    <div data-act="wb-cam" className={styles.desk}>
      <p data-act="wb-cam-hint" className={styles.hint}>
        {hint}
      </p>
      <CameraStage
        stream={{ camera, ...state, error: '', retry: () => void companion.openCamera() }}
        view={view}
      >
        <CameraViewfinder
          camera={camera}
          cfg={view}
          actPrefix="wb"
          shared
          draws
          picture={canvas}
          onPinch={() => setBox(null)}
          zoomTip="放大画面（放大后画框截图更清晰）"
        >
          <div ref={layer} data-act="wb-cam-sel" className={styles.layer} onPointerDown={draw}>
            {box && (
              <>
                <DrawnBox box={box} data-act="wb-sel-rect" />
                <Button
                  look="main"
                  size="s"
                  icon={<Scissors />}
                  data-act="wb-shot"
                  title="把划的这一块截图，放到右边对话窗的待发送图里"
                  className={styles.shoot}
                  style={{
                    left: `max(${(box.x + box.w) * 100}%, 110px)`,
                    top: `min(${(box.y + box.h) * 100}% + 8px, 100% - 40px)`,
                  }}
                  onClick={() => void shoot()}
                >
                  {SHOOT}
                </Button>
              </>
            )}
          </div>
        </CameraViewfinder>
      </CameraStage>
    </div>
  )
}
