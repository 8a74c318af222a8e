/*
 * Lets the pupil choose a camera and the way its picture lies while a live preview shows the
 * result. The controls edit a local draft, which the preview, the summary and the test shot
 * receive directly, so a choice can be judged before it is stored. Saving hands the whole draft to
 * the settings and closes the dialog; cancelling just closes it and the draft is gone. An outer
 * component mounts the real dialog anew once the settings have loaded.
 */
import { FlipHorizontal2, FlipVertical2, RotateCcw, RotateCw } from 'lucide-react'
import { useState } from 'react'
import {
  AFTER_ROTATE_OPTIONS,
  DEFAULT_CAMERA_VIEW,
  describeCameraView,
  rotateCameraView,
} from '../../common/camera/view'
import type { CameraView } from '../../common/records/settings'
import { saveSettings, useSettings } from '../window/settings'
import { plainMessage } from '../bridge'
import { ModalDialog } from '../ui/chrome/ModalDialog'
import { useModalWindowMode } from '../ui/chrome/windowMode'
import { Button } from '../ui/controls/Button'
import { Chip, Chips } from '../ui/controls/Chip'
import { Problem } from '../ui/controls/Note'
import { Select } from '../ui/controls/Select'
import { CameraStage } from './CameraStage'
import { LiveVideo } from './LiveVideo'
import { TestShot } from './TestShot'
import { cameraChoices, useCameras } from './useCameras'
import { useCameraStream } from './useCameraStream'
import { useCameraView } from './useCameraView'
import styles from './CameraSettingsDialog.module.css'

/**
 * These labels stand both on the controls and inside the hints that mention them, so one constant
 * keeps the two alike.
 */
const SAVE = '保存'
const TURN = '旋转 180°'
const MIRROR = '左右镜像'

/**
 * The fields in which draft and stored view are compared. A setting without an entry in
 * DEFAULT_CAMERA_VIEW would not count as an unsaved change. The comparison uses !==, which suits
 * plain values such as deviceId or mirrored.
 */
const FIELDS = Object.keys(DEFAULT_CAMERA_VIEW) as (keyof CameraView)[]

/** Which camera is used and how its pictures lie, with what comes of it beside the choices. */
export function CameraSettingsDialog(props: { onClose: () => void }) {
  // As the key goes from "false" to "true", React drops the inner dialog with its state and mounts
  // a new one. Without that, useState would keep the first draft, as it reads its initial value
  // only on mounting.
  const ready = useSettings((settings) => settings !== undefined)
  // What is changed here begins with what is stored, not with the defaults.
  return <Dialog key={String(ready)} {...props} ready={ready} />
}

/**
 * While `ready` is false the controls work but the save button is disabled, because a draft that
 * did not start from the stored settings would overwrite them.
 */
function Dialog({ ready, onClose }: { ready: boolean; onClose: () => void }) {
  const saved = useCameraView()
  // Takes `saved` only on mounting. A later change of the stored view therefore leaves the pupil's
  // draft alone and shows up as a difference between the two.
  const [draft, setDraft] = useState(saved)
  const windowMode = useModalWindowMode('full')
  const stream = useCameraStream(true, !windowMode.isMin)
  // Browsers name the devices only after camera access was granted, and a stream that is on proves
  // that it was.
  const cameras = useCameras(stream.status === 'on')
  const [saving, setSaving] = useState(false)
  const [problem, setProblem] = useState('')
  // Patches the draft of the current render, so a second call in the same handler would undo the
  // first. The turns go past it because rotateCameraView answers with a whole view.
  const change = (patch: Partial<CameraView>) => setDraft({ ...draft, ...patch })

  async function save() {
    setSaving(true)
    setProblem('')
    try {
      // Awaited before closing, so that a failure leaves the dialog open with the draft intact for
      // another try.
      await saveSettings({ camera: draft })
      onClose()
    } catch (error) {
      setProblem(`保存失败：${plainMessage(error)}`)
      // Reset only here: after a success the dialog closes, and until then the button should stay
      // busy.
      setSaving(false)
    }
  }

  // The line in the footer puts a failed save before the comparison of draft and stored view; that
  // message stays through further edits until the next save clears it. The reset button keeps
  // deviceId and sets every other field, afterRotate included, to its default.
  return (
    <ModalDialog
      title="摄像头设置"
      window={windowMode}
      onClose={onClose}
      width="xl"
      data-act="camset-dialog"
      bodyClass={styles.body}
      more={`调完点「${SAVE}」，之后所有拍照都按这个画面来`}
      aside={
        <span className={styles.state}>
          {problem ? (
            <Problem>{problem}</Problem>
          ) : FIELDS.some((field) => draft[field] !== saved[field]) ? (
            '有改动还没保存'
          ) : (
            '与已保存的一致'
          )}
        </span>
      }
      foot={
        <>
          <Button data-act="camset-cancel" onClick={onClose}>
            取消
          </Button>
          <Button
            look="main"
            data-act="camset-save"
            title="把上面这套画面存下来，以后对话拍照、上传图片拍照都用它"
            disabled={!ready}
            busy={saving}
            onClick={() => void save()}
          >
            {saving ? '保存中…' : SAVE}
          </Button>
        </>
      }
    >
      <div className={styles.live}>
        <CameraStage stream={stream} view={draft} data-act="camset-stage">
          <LiveVideo stream={stream} view={draft} />
        </CameraStage>
        <p data-act="camset-summary">当前：{describeCameraView(draft)}</p>
        <p className={styles.hint}>
          {`拍卷子时如果画面是躺的/反的，先试「${TURN}」，再看是不是要「${MIRROR}」。这里看到的，就是拍出来的样子。`}
        </p>
      </div>
      <div className={styles.choices}>
        <section>
          <Select
            label="选择摄像头"
            hint="接了外接摄像头或高拍仪时，在这里指定用哪一颗。"
            data-act="camset-device"
            value={draft.deviceId}
            onValue={(deviceId) => change({ deviceId })}
          >
            {cameraChoices(cameras, draft.deviceId).map(({ id, label }) => (
              <option key={id} value={id}>
                {label}
              </option>
            ))}
          </Select>
        </section>
        <section>
          <h3>画面方向</h3>
          <div className={styles.grid}>
            <Chip
              large
              on={draft.mirrored}
              icon={<FlipVertical2 />}
              data-act="camset-mirror"
              title="画面像照镜子一样左右对调"
              onClick={() => change({ mirrored: !draft.mirrored })}
            >
              {MIRROR} {draft.mirrored ? '开' : '关'}
            </Chip>
            <Chip
              large
              on={draft.flipV}
              icon={<FlipHorizontal2 />}
              data-act="camset-flipv"
              title="画面上下颠倒"
              onClick={() => change({ flipV: !draft.flipV })}
            >
              上下翻转 {draft.flipV ? '开' : '关'}
            </Chip>
            <Chip
              large
              icon={<RotateCcw />}
              data-act="camset-left90"
              title="画面逆时针转 90°"
              onClick={() => setDraft(rotateCameraView(draft, -90))}
            >
              左转 90°
            </Chip>
            <Chip
              large
              icon={<RotateCw />}
              data-act="camset-right90"
              title="画面顺时针转 90°"
              onClick={() => setDraft(rotateCameraView(draft, 90))}
            >
              右转 90°
            </Chip>
            <Chip
              large
              data-act="camset-rot180"
              title="画面整个倒过来（摄像头倒着贴时用）"
              onClick={() => setDraft(rotateCameraView(draft, 180))}
            >
              {TURN}
            </Chip>
            <Button
              look="plain"
              size="l"
              data-act="camset-reset"
              title="全部回到原始画面（不镜像、不翻转、不旋转），摄像头选择保留"
              onClick={() => setDraft({ ...DEFAULT_CAMERA_VIEW, deviceId: draft.deviceId })}
            >
              重置画面
            </Button>
          </div>
        </section>
        <section>
          <h3>拍摄照片上传时</h3>
          <Chips>
            {AFTER_ROTATE_OPTIONS.map(({ value, label, hint }) => (
              <Chip
                key={value}
                on={draft.afterRotate === value}
                data-act={`camset-after-${value}`}
                title={hint}
                onClick={() => change({ afterRotate: value })}
              >
                {draft.afterRotate === value ? `✓ ${label}` : label}
              </Chip>
            ))}
          </Chips>
          <p className={styles.hint}>
            拍好之后才转：取景时看到的仍是摄像头原本的画面，存进去的那张是转过的 （比如摄像头出 16:9
            横版，存成竖版）。
          </p>
          <TestShot stream={stream} draft={draft} />
        </section>
      </div>
    </ModalDialog>
  )
}
