/*
 * Takes a trial photo with settings that are still being edited and shows it with its size. The
 * frame goes the same way as a real shot, through `drawCameraFrame` and `editPixels`, but ends in
 * this component's state. Each photo carries a signature of its settings, by which the rendering
 * tells whether it still matches the draft.
 */
import { useState } from 'react'
import { afterRotateDirection } from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'
import { editPixels, rotatedSize } from '../images/encode'
import { Button } from '../ui/controls/Button'
import { Note, Problem } from '../ui/controls/Note'
import { useSaveCopy } from '../viewer/useSaveCopy'
import { drawCameraFrame } from './drawCameraFrame'
import type { useCameraStream } from './useCameraStream'
import styles from './CameraSettingsDialog.module.css'

const TEST_SHOT_MAX_SIDE = 4096

/**
 * `w` and `h` are those of the finished picture; `made` is the signature of the draft it was taken
 * with.
 */
type Shot = { url: string; w: number; h: number; made: string }

/**
 * Two views count as equal when these four agree. Rotate 90, mirrored and not flipped begins as
 * "90,true,false"; a change in another field does not make the photo stale.
 */
const signature = ({ rotate, mirrored, flipV, afterRotate }: CameraView) =>
  [rotate, mirrored, flipV, afterRotate].join()

type TestShotProps = { stream: ReturnType<typeof useCameraStream>; draft: CameraView }

/** A photo as the draft would make it. It is kept nowhere. */
export function TestShot({ stream, draft }: TestShotProps) {
  const [shot, setShot] = useState<Shot | null>(null)
  const [shooting, setShooting] = useState(false)
  const [problem, setProblem] = useState('')
  // A hook has to run on every rendering, so before the first shot it gets an empty address.
  const copy = useSaveCopy(shot?.url ?? '', '摄像头测试拍照')
  const on = stream.status === 'on'

  async function shoot() {
    const { video } = stream.camera
    const frame = document.createElement('canvas')
    // Leaves before `shooting` is set, so there is nothing to undo.
    if (!video || !drawCameraFrame(frame, video, draft, TEST_SHOT_MAX_SIDE)) {
      setProblem('画面还没出来，稍等一下再试')
      return
    }
    setShooting(true)
    setProblem('')
    try {
      const url = await editPixels({
        source: await createImageBitmap(frame),
        turn: afterRotateDirection(draft) || undefined,
        steps: [[TEST_SHOT_MAX_SIDE, 0.85]],
      })
      // The draft here is the one from the click. If it was changed during the encoding, the photo
      // is marked as stale as soon as it appears.
      setShot({ url, ...rotatedSize(frame.width, frame.height, draft.afterRotate), made: signature(draft) })
    } catch {
      // An earlier photo stays on show beside the problem.
      setProblem('这一下没拍成，再点一次试试')
    }
    setShooting(false)
  }

  return (
    <>
      <Button
        data-act="camset-test-shot"
        title="按上面的设置拍一张看看效果；只是预览，不会存下来"
        disabled={!on}
        busy={shooting}
        onClick={() => void shoot()}
      >
        {shooting ? '拍照中…' : '测试拍照'}
      </Button>
      {!on && <p className={styles.hint}>等左边的实时画面亮了就能试（摄像头没出画面时拍不了）。</p>}
      {problem && <Problem>{problem}</Problem>}
      {shot && (
        <div data-act="camset-test-prev" className={styles.shot}>
          <img data-act="camset-test-img" src={shot.url} alt="测试拍照的成片效果" />
          <span data-act="camset-test-size">{`成片 ${shot.w} × ${shot.h}`}</span>
          {shot.made === signature(draft) ? (
            <span className={styles.hint}>这就是会存下来的样子（预览不落盘）</span>
          ) : (
            <Note data-act="camset-test-stale">设置已经改过了，再拍一次才是新效果</Note>
          )}
          <Button
            look="plain"
            data-act="camset-test-download"
            title="把这张预览存到别处（会弹「另存为」让你选位置）"
            disabled={copy.saving}
            onClick={() => void copy.save()}
          >
            {copy.saving ? '保存中…' : '⬇ 下载这张'}
          </Button>
          {copy.note && <span data-act="camset-test-dl-note">{copy.note}</span>}
        </div>
      )}
    </>
  )
}
